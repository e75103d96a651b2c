/*
 * Fills a site with one V8 panel whose records refer to each other in awkward ways: to missing
 * records, in circles, and with one number for different kinds of device. After the handwritten
 * records, V8 tables that are still empty for the panel get a bare one. The second function
 * collects a panel's rows by table, so that a test can look at them together.
 */
#pragma once

#include "core/records/RecordTypes.h"
#include "database/TMyDatabase.h"

// Records in every table for a V8 panel of system 1, with what a conversion has to mind. Expanders 1, 2 and 4 are
// there, 3 is not.
inline void programV8Panel(TMyDatabase& database, int panel) {
  Transaction transaction(database);
  // Number 0 stands for a table without DEVICENO, so the field is left out there.
  const auto add = [&](const QString& table, int number, Row row) {
    row.merge({{"SYSTEMNO", 1}, {"DROVANTEERNO", panel}});
    database.insert(table, number == 0 ? row : row.set("DEVICENO", number));
  };
  add("TXTWRD", 900, {{"DESCRIPTION", "Front Door"}});
  add("TXTWRD", 901, {{"DESCRIPTION", "Main Hall"}});
  add("AREA", 1, {{"TEXTWORD", 901}});
  // Text word 950 isn't among those added, so only the description can name this area.
  add("AREA", 2, {{"TEXTWORD", 950}, {"DESCRIPTION", "Store"}});
  add("DGP", 1, {{"DGPTYP", 2}, {"POLLDGP", true}});
  add("DGP", 2, {{"DGPTYP", 0}, {"POLLDGP", true}});
  add("DGP", 4, {{"DGPTYP", 0}, {"POLLDGP", true}});

  // The contact id of an input is its V8 number.
  add("INPUTS", 1, {{"CONTACTID", 1}, {"AREA", 0x4}, {"TEXTWORDSA1", 900}, {"TEXTWORDSB1", 3}});
  add("INPUTS", 32, {{"CONTACTID", 32}, {"AREA", 0}, {"TEXTWORDSA1", 0}, {"TEXTWORDSB1", 0}, {"DESCRIPTION", "Old"}});
  add("INPUTS", 33, {{"CONTACTID", 33}, {"AREA", 0x8001}});
  add("INPUTS", 49, {{"CONTACTID", 49}, {"AREA", 0x8001}});
  Row wordy{{"CONTACTID", 65}, {"AREA", 0x3}};
  for (const char* word : {"TEXTWORDSA1", "TEXTWORDSA2", "TEXTWORDSA3", "TEXTWORDSA4"}) wordy.set(word, 900);
  add("INPUTS", 65, wordy);
  // Two of these rows share number 33; only DEVTYPE tells the input from the door.
  for (const auto& [device, type] : {std::pair(33, RecordType::Input), {49, RecordType::Input}, {33, RecordType::Door}})
    add("MAPLIST", device, {{"MAPID", 1}, {"DEVTYPE", int(type)}, {"MAPX", device}});
  add("INPTSHNT", 2, {{"INPUTNOTOSHUNT", 33}});
  add("INPTSHNT", 3, {{"INPUTNOTOSHUNT", 50}});  // which has no record
  // Both rules name 49 and differ in RULE5_EVNTRLY alone, so the number by itself doesn't say what
  // is meant.
  add("MCRLOGIC", 1, {{"RULE5_EVNTRLY", 1}, {"RULE5_NUMBER", 49}});
  add("MCRLOGIC", 2, {{"RULE5_EVNTRLY", 0}, {"RULE5_NUMBER", 49}});

  add("USRCAT", 1, {{"TEXTWORD", 901}, {"AREATOTIME", 0x1}, {"ALT1ARMRST", 0x2}});
  // Group 11 leads to 12 and 12 to 1, which isn't added; 13 and 14 lead to each other, so
  // following the links blindly would never end.
  add("ALRMGRP", 11, {{"AREA", 0x3}, {"ALRMGRPFLAGS", 0x102}, {"ALTALARMGRP", 12}, {"MENUFLAGS", 0x800001}});
  add("ALRMGRP", 12, {{"AREA", 0x3}, {"ALRMGRPFLAGS", 0x102}, {"ALTALARMGRP", 1}, {"TEXTWORD", 900}});
  add("ALRMGRP", 13, {{"AREA", 0x10}, {"ALRMGRPFLAGS", 0x6}, {"ALTALARMGRP", 14}});
  add("ALRMGRP", 14, {{"AREA", 0}, {"ALTALARMGRP", 13}});
  add("AREALK", 1, {{"AREAS", 0x6}});
  add("VAULT", 0, {{"AREAS", 0x30}});
  add("SYSOPT", 0, {{"FLAGS", 0x228}, {"TOTAREADISARM", 0x2}, {"EVENTTEXT", 901}, {"SITECODEA", "42"}});
  add("COMMS", 0, {{"FORMAT", 1}, {"DIALACC1", 121234}, {"DIALACC2", 5678}});
  add("RAS", 1, {{"RELAYCONTROLGROUP", 3}});
  // Saved here once for Christmas, then moved at the panel and uploaded.
  add("HOLIDAY", 1, {{"HOLIDAYDATE", QDate(2030, 1, 1)}, {"DATEEND", QDate(2030, 12, 25)}, {"RECURRING", true}});
  add("CONTRLR", 1, {{"TAMPERRELAY", 32}, {"MAINFAILRELAY", 0}});
  add("DOOR", 17, {{"LOCKRELAYNO", 17}, {"DOORINPUTNO", 20}});
  add("LIFTS", 18, {{"STARTINPUT", 21}});
  // As an upload leaves it: areas 3 and 16, inputs 32 and 17, a relay.
  add("CONTRLRM", 1,
      {{"SUBDEVICENO", 1},
       {"RULE1_CALCVAL", 515},
       {"RULE1_EVNTRLY", 3},
       {"RULE2_CALCVAL", 544},
       {"RULE3_CALCVAL", 800},
       {"RULE4_CALCVAL", 20},
       {"RULE5_CALCVAL", 785}});

  // This has to come last: a table is filled only if it has no row yet for system 1 and this
  // panel. Run earlier, it would add rows that those above could collide with.
  for (const RecordTypeInfo& type : recordTypes()) {
    const TableSchema* table = Schema::instance().find(type.table);
    if (table && table->isKey("DROVANTEERNO") && type.models.testFlag(PanelModel::V8) &&
        !database.exists(type.table, {1, panel}))
      add(type.table, table->isKey("DEVICENO") ? type.v8.first : 0, {});
  }
  transaction.commit();
}

// Every row of every table that belongs to the panel.
inline std::map<QString, Rows> recordsOfPanel(TMyDatabase& database, int panel) {
  // A table names its panel in DROVANO or else in DROVANTEERNO; one with neither is left out, and
  // one without rows for the panel gets no entry. The system isn't looked at, so equal panel
  // numbers of two systems come out together.
  std::map<QString, Rows> records;
  for (const TableSchema& table : Schema::instance().tables())
    if (const QString field = table.field("DROVANO") ? "DROVANO" : "DROVANTEERNO"; table.field(field))
      for (const Row& row : database.rows(table.name))
        if (row.integer(field) == panel) records[table.name].push_back(row);
  return records;
}
