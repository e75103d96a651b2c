#pragma once

#include "badgelib/designer/Draft.h"

// One control on the toolbars of the selection: what it is, for what it shows, and the property behind it.
struct Property {
  enum Control {
    Caption,  // the value, where there is one; else the name
    Button,   // down while the value is true
    Check,
    Colour,
    Fill,  // a colour that may be none
    FontName,
    FontSize,
    Words,
    Formula,
    ImageFile,
    Measure,
  };
  enum Bar { Upper, Lower, Foot };
  struct Access {
    std::function<QVariant(Design&)> get = {};
    std::function<void(Design&, const QVariant&)> set = {};
  };

  Bar bar;
  unsigned kinds;  // bits of kindOf
  Control control;
  const char* name;
  Access access = {};
  const char* symbol = nullptr;
  const char* faint = nullptr;
  const char* hint = nullptr;
};

const std::vector<Property>& properties();
unsigned kindOf(Design& design);  // of what is selected
