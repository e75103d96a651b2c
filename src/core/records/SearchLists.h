#pragma once

#include <QStringList>
#include <optional>
#include <vector>

#include "core/records/RecordTypes.h"
#include "database/Row.h"

class TMyDatabase;

// What a search list shows: the rows of a table, each by its key and a text. The keys are those of the schema.
struct SearchListInfo {
  const char* table;  // as the editor is opened by
  const char* caption;
  const char* text = R"("DESCRIPTION")";  // SQL of a row's text; empty: the key alone describes it
  const char* condition = "";             // SQL, where not every row belongs to the list
  const char* source = "";                // SQL in place of the table; its parameters: system twice, panel twice
  bool panelInText = true;
  bool severalAtOnce = false;  // picked from as a set, so a device number doesn't narrow it
  bool filterBySystem = true;
};

// clang-format off
inline constexpr SearchListInfo
    TInputSrchlst{"Inputs", "Input List"},
    TAreaSrchlst{"Area", "Area List"},
    TAreasSrchlst{.table = "Area", .caption = "Area List", .severalAtOnce = true},
    TAreaGroupSrchlst{"AreaGroup", "Area Group List"},
    TAutomationZoneSrchlst{"AutomationZone", "Automation Zone List"},
    TCommDeviceSrchlst{.table = "CommDevice", .caption = "Comm Device List",
                       .condition = R"("DEVICENO" BETWEEN 2 AND 4)"},
    TCommPathSrchlst{"CommPath", "Comm Path Group List"},
    TAreaLinkSrchlst{"Arealk", "Area Links List",
                     R"(COALESCE((SELECT COALESCE("A"."DESCRIPTION", '') FROM "AREA" "A"
                        WHERE "A"."SYSTEMNO" = "L"."SYSTEMNO" AND "A"."DROVANTEERNO" = "L"."DROVANTEERNO" AND
                        "A"."DEVICENO" = "L"."DEVICENO"), 'Not Programmed '))"},
    TDrovaSrchlst{"Drova", "Drovanteer List"},
    TSysSrchlst{.table = "AlrmSys", .caption = "System List", .filterBySystem = false},
    TDGPSrchlst{"DGP", "DGP List"},
    TRASSrchlst{"Ras", "RAS List"},
    TDoorSrchlst{"Door", "Door List"},
    TRelaySrchlst{"RelayMap", "Relay List"},
    TDepartmentSrchlst{"Department", "Department List"},
    TAutoAccSecSrchlst{"AUTACC", "Program List"},
    THolidaySrchlst{"holiday", "Holiday List"},
    TMcrDrCtrlrSrchlst{"CONTRLRM", "Door Controller Macro List"},
    TDrCtrlrSrchlst{"CONTRLR", "Door Controller List"},
    TDoorGrpSrchlst{"DoorGrp", "Door Group List"},
    TFloorGrpSrchlst{"FloorGrp", "Floor Group List"},
    TFloorSrchlst{.table = "Floor", .caption = "Floor List", .panelInText = false},
    TPortSrchlst{"Ports", "Port List"},
    TInputShuntSrchLst{"INPTSHNT", "Input Shunt List"},
    TLiftsSrchLst{"Lifts", "Lift List"},
    TMacroLogicSrchlst{"MCRLOGIC", "Macro List"},
    TAlarmGrpSrchlst{"ALRMGRP", "Alarm Group List"},
    // The groups that users can have: the first, and those above the fixed ones whose flag 0x20 is set.
    TUserAlarmGrpSrchlst{.table = "ALRMGRP", .caption = "Alarm Group List",
                         .condition = R"(("DEVICENO" = 1 OR ("DEVICENO" > 10 AND
                                         "ALRMGRPFLAGS" / 32 - "ALRMGRPFLAGS" / 64 * 2 = 1)))"},
    TRegionSrchlst{.table = "Region", .caption = "Region List", .panelInText = false},
    TSoftTzSrchlst{"SoftTz", "Soft Time Zone List"},
    TTimeZoneSrchlst{"TimeZone", "Time Zone List"},
    // The words that every panel has, and the panel's own.
    TTxtWordsSrchlst{.table = "TxtWrd", .caption = "Text Words List",
                     .source = R"((SELECT "DEVICENO", "DESCRIPTION" FROM "BASEWRD" UNION
                                   SELECT "DEVICENO", "DESCRIPTION" FROM "TXTWRD"
                                   WHERE ("SYSTEMNO" = ? OR CAST(? AS INTEGER) = 0)
                                   AND ("DROVANTEERNO" = ? OR CAST(? AS INTEGER) = 0)))"},
    TUsrTxtWordsSrchlst{"TxtWrd", "User Text Word List"},
    TUserCatSrchlst{"UsrCat", "User Catagory List"},
    TUsersSrchlst{"Users", "User List",
                  R"(TRIM(COALESCE("LAST_NAME", '') || ' ' || COALESCE("FIRST_NAME", '')))"},
    TEventSrchlst{"EvntDsc", "Event List"},
    TEventMapSrchlst{"EventMap", "Event Map List", R"("EM_DESCRIPTION")"},
    TRASLEDSSrchlst{"RasLeds", "RAS LEDS List", ""},
    TPanelLinkRelaySrchlst{"PLRLYMAP", "Panel Relay Map List"};
// clang-format on

// A row of a search list: its key, 0 for what the table has no number of, and its text.
struct SearchRow {
  int system = 0;
  int panel = 0;
  int device = 0;
  int subDevice = 0;
  QString name;
  QString description;    // key and name, as the lists show it
  QVariantList position;  // the values that it is sorted by

  bool operator==(const SearchRow&) const = default;
};
using SearchRows = std::vector<SearchRow>;

// Looks records of one kind up by key or text, for pick lists, reports and queries. It reads by pages: a list of a
// million users opens as fast as one of ten.
class TSearchList {
 public:
  TSearchList(TMyDatabase& database, const SearchListInfo& info);

  const SearchListInfo& info() const { return *info_; }

  // The filter; 0 is no restriction. A device number counts within a panel only. Where records have no panel, the
  // panel number stands for their own.
  void SetSystemNo(int number) { system_ = number; }
  void SetPanelNo(int number) { panel_ = number; }
  void SetDeviceNo(int number) { device_ = number; }

  SearchRows first(int count) const { return read(Direction::Forward, {}, count); }
  SearchRows last(int count) const { return read(Direction::Back, {}, count); }
  SearchRows after(const SearchRow& row, int count) const { return read(Direction::Forward, row.position, count); }
  SearchRows before(const SearchRow& row, int count) const { return read(Direction::Back, row.position, count); }

  // The nearest row whose text begins so, in any case of letters.
  enum class Direction { Forward, Back };
  struct Search {
    QString start;
    Direction direction = Direction::Forward;
    QVariantList from;  // the position of the row before the next one to look at; empty: the list's end
    std::optional<SearchRow> found;
  };
  // Texts have no index, so it looks through some thousand rows at a time. False when the search has ended.
  bool searchOn(Search& search) const;

 private:
  struct Conditions;

  SearchRows read(Direction direction, const QVariantList& from, int count) const;
  bool searchStretch(Search& search) const;
  std::vector<Conditions> ranges(Direction direction, const QVariantList& from) const;
  QString order(Direction direction) const;
  Conditions filter() const;
  Conditions beyond(Direction direction, const QVariantList& from, qsizetype level) const;
  Rows select(Direction direction, const Conditions& conditions, int count, const QString& around = "%1",
              const QVariantList& aroundValues = {}) const;
  SearchRow searchRow(const Row& row) const;

  TMyDatabase& database_;
  const SearchListInfo* info_;
  QStringList keys_;  // which it is sorted by
  int system_ = 0;
  int panel_ = 0;
  int device_ = 0;
};
