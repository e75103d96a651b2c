#pragma once

#include <QWidget>

#include "database/Row.h"

class QLabel;
class TVEdit;

// The page "User Defined": those of a user's twenty free fields that the system has given a title.
class FreeFields : public QWidget {
 public:
  FreeFields();

  void showTitles(const Row& titles);  // of USRDEFLD
  void load(const Row& stored);        // of USRDEINF
  Row values() const;
  const Row& loaded() const { return loaded_; }

 private:
  struct Field {
    QString column;
    QLabel* title;
    TVEdit* edit;
  };

  std::vector<Field> fields_;
  QLabel* none_;
  Row loaded_;  // as shown
};
