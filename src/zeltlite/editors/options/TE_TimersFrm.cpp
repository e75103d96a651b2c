#include "zeltlite/editors/EditorEntry.h"

using namespace fields;

namespace {

FieldSpec minutes(const QString& column, const QString& label) {
  return number(column, label, VFT_TIMESEC).unit("(Min)");
}
FieldSpec seconds(const QString& column, const QString& label) {
  return number(column, label, VFT_TIMESEC).unit("(Sec)");
}

}  // namespace

const EditorSpec TE_TimersFrm{
    .caption = "Timers",
    .help = 54,
    .recordType = RecordType::Timers,
    .list = &TDrovaSrchlst,
    .report = "DoTimers_Report",
    .pages = {{"&Timers",
               {{"",
                 {minutes("AUTOARMTIME", "User Category 1 Time"),
                  minutes("USERCATEGORY2TIME", "User Category 2 Time"),
                  minutes("USERCATEGORY3TIME", "User Category 3 Time"),
                  minutes("USERCATEGORY4TIME", "User Category 4 Time"),
                  minutes("USERCATEGORY5TIME", "User Category 5 Time"),
                  minutes("USERCATEGORY6TIME", "User Category 6 Time"),
                  minutes("USERCATEGORY7TIME", "User Category 7 Time"),
                  minutes("USERCATEGORY8TIME", "User Category 8 Time"),
                  minutes("ACCESSTESTTIME", "Access Test Time"),
                  minutes("SECURETESTTIME", "Secure Test Time"),
                  minutes("WARNINGTIME", "Warning Time"),
                  seconds("DELAYHOLDUP", "Delay Holdup"),
                  seconds("SUSPICIONTIME", "Suspicion Time"),
                  minutes("SERVICETIME", "Service Time"),
                  minutes("LOCALALARMREMINDER", "Local Alarm Reminder"),
                  minutes("INDIVIDUALTESTTIME", "Individual Test Time"),
                  seconds("DOOROPENTIME", "Door Open Time"),
                  seconds("TESTEREVENTTIME", "Tester Event Time"),
                  minutes("SIRENTIME", "Siren Time"),
                  minutes("MAINFAILTIME", "Main Fail Time"),
                  seconds("CARDANDCODETIME", "Card to Code Time"),
                  minutes("MINDEADMANTIME", "Min Area Search Time").on(Models::Drovanteer10),
                  minutes("MAXDEADMANTIME", "Max Area Search Time").on(Models::Drovanteer10)},
                 2}}}},
};

extern const WindowSpec kTimerEditor = editor("TE_TimersFrm", TE_TimersFrm);
