#pragma once

// An entry in a list of declarations: the constant that another file defines, outside of any namespace, as
//   extern const Type name...;
// No header names it, so a new one is a file and a line. The list itself must stand outside of any namespace too.
#define DECLARED(Type, name) \
  []() -> const Type& {      \
    extern const Type name;  \
    return name;             \
  }()
