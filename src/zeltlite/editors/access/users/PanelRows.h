#pragma once

#include <QAbstractTableModel>
#include <map>

#include "core/users/UserGroups.h"
#include "database/Row.h"

struct TDataModule1;

// What a user has on each panel of the system, a row for each: his groups and his card, as they are stored, and over
// them what the operator has typed. Nothing is refused before it is to be saved.
class PanelRows : public QAbstractTableModel {
 public:
  enum Column { Panel, AlarmGroup, DoorGroup, FloorGroup, SiteCode, CardNo, RawData, Status, kColumns };
  static std::optional<GroupKind> groupOf(int column);
  static int columnOf(const QString& field);  // of USERSCARDS, or a table of groups

  PanelRows(TDataModule1& site, QObject* parent) : QAbstractTableModel(parent), site_(site) {}

  void load(int user, const QByteArray& groups, bool isNew);  // drops what was typed
  void readCards();                                           // and the panels; keeps it
  void renumber(int user);                                    // a new one
  void dropTypedCard(int panel);

  const Row& panel(int row) const { return panels_[size_t(row)]; }  // of DROVA
  int panelNumber(int row) const { return panel(row).integer("DROVANTEERNO"); }
  int rowOf(int panel) const;  // -1: there is none

  const UserGroups& loadedGroups() const { return loaded_; }
  const UserGroups& groups() const { return groups_; }
  const std::map<int, Row>& loadedCards() const { return cards_; }  // by panel
  std::map<int, Row> cards() const;                                 // or a UserRefusal, for one that is half typed
  std::set<int> panelsKeepingCard() const;                          // that was taken away on another
  std::set<int> panelsWithoutCard() const;                          // where he has groups
  bool hasNewCard() const;                                          // one was typed that he has nowhere yet
  Row asReplacement(int row, Row card) const;
  // Where what was typed over has been changed elsewhere, to something else.
  std::set<int> panelsChangedElsewhere(const UserGroups& now) const;

  int rowCount(const QModelIndex& = {}) const override { return int(panels_.size()); }
  int columnCount(const QModelIndex& = {}) const override { return kColumns; }
  QVariant headerData(int section, Qt::Orientation orientation, int role) const override;
  QVariant data(const QModelIndex& index, int role) const override;
  Qt::ItemFlags flags(const QModelIndex& index) const override;
  bool setData(const QModelIndex& index, const QVariant& value, int role = Qt::EditRole) override;

 private:
  std::map<int, Row> cardsNow() const;
  Row storedCard(int panel) const;
  Row typedCard(int row) const;  // with what follows from it, or a UserRefusal
  Row shownCard(int row) const;
  QVariant value(int row, int column) const;
  QString text(int row, int column) const;
  QString groupText(int panel, GroupKind kind) const;
  void typeCard(int row, int column, const QString& text);
  void typeStatus(int row, int status);
  Row cardAt(int row) const;
  void showAll();

  TDataModule1& site_;
  int user_ = 0;
  bool isNew_ = true;
  Rows panels_;
  UserGroups loaded_;
  UserGroups groups_;
  std::map<int, Row> cards_;  // by panel
  std::map<int, Row> shown_;  // likewise, but what was typed over is as it was then
  std::map<int, Row> typed_;  // either the two numbers or the raw data, and the status
};
