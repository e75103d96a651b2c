#include "zeltlite/editors/EditorEntry.h"

using namespace fields;

const EditorSpec TE_AlarmPrn{
    .caption = "Alarm Printer",
    .help = 36,
    .recordType = RecordType::AlarmPrinter,
    .list = &TDrovaSrchlst,
    .report = "DoAlarmPrinter_Report",
    .models = Models::V8,
    .without = {EditorCommand::Delete},
    .pages = {{"&Alarm Printer",
               {{"",
                 {lookup("PRINTERTYPE", "Printer Type", "PRNTYPES"),
                  reference("PRINTDURINGTZ", "Print During TZ", VFT_TZ_ASSIGNMENT, TTimeZoneSrchlst)}},
                {"Options",
                 {boxes("FLAGS", "",
                        {{"Real Time Printing", 0},
                         {"Alarm Events", 1},
                         {"Access Control Events", 2},
                         {"Dump Outside TZ", 3},
                         {"Printer Port connected to KORV", 4}},
                        2)}}}}},
};

extern const WindowSpec kAlarmPrinterEditor = editor("TE_AlarmPrn", TE_AlarmPrn);
