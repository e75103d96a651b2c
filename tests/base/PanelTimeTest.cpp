/*
 * Checks the two 32-bit time stamps against fixed bytes, then the cases where a stamp and a real
 * local time do not match: pieces that do not exist, years out of range, and the hours that summer
 * time skips or repeats. Both stamps use up their 32 bits, with six for the year, so each spans 64
 * years and has no room to mark summer time.
 */
#include "base/PanelTime.h"

#include <gtest/gtest.h>

#include "base/ByteReader.h"
#include "base/ByteWriter.h"
#include "support/InTimeZone.h"

namespace {

using Encode = quint32 (*)(const QDateTime&);
using Decode = QDateTime (*)(quint32);

struct StampCase {
  Encode encode;
  Decode decode;
  const char* time;
  const char* wire;
};

TEST(PanelTime, BothStampsGoOverTheWireAndBack) {
  // 65c4d673 is 0x73D6C465 sent low byte first. From the low end it holds day 5, month 3, year 34
  // after 1990, second 45, minute 30 and hour 14; the 2000 stamp starts with the seconds and ends
  // with the year.
  const StampCase cases[] = {
      {EncodePanelTime1990, DecodePanelTime1990, "2024-03-05T14:30:45", "65c4d673"},
      {EncodePanelTime2000, DecodePanelTime2000, "2024-03-05T14:30:45", "ade7ca60"},
      {EncodePanelTime1990, DecodePanelTime1990, "1990-01-01T00:00:00", "21000000"},
      {EncodePanelTime1990, DecodePanelTime1990, "2053-12-31T23:59:59", "9fff7dbf"},
      {EncodePanelTime2000, DecodePanelTime2000, "2063-12-31T23:59:59", "fb7e3fff"},
  };
  for (const StampCase& stamp : cases) {
    const QDateTime time = QDateTime::fromString(stamp.time, Qt::ISODate);
    const QByteArray wire = ByteWriter().number(stamp.encode(time), 4).data();
    EXPECT_EQ(wire.toHex().toStdString(), stamp.wire) << stamp.time;
    EXPECT_EQ(stamp.decode(*ByteReader(wire).number(4)), time) << stamp.time;
  }
}

TEST(PanelTime, WhatDoesNotExistIsReplacedPieceByPiece) {
  const quint32 fifthOfMarch = EncodePanelTime1990(QDate(2024, 3, 5).startOfDay());
  EXPECT_EQ(DecodePanelTime1990(0), QDateTime(QDate(2001, 1, 1), QTime(0, 0)));
  EXPECT_EQ(DecodePanelTime1990(fifthOfMarch & ~0x1Fu), QDateTime(QDate(2024, 3, 1), QTime(0, 0)));
  EXPECT_EQ(DecodePanelTime1990(fifthOfMarch | 25u << 27), QDateTime(QDate(2024, 3, 5), QTime(0, 0)));
  const quint32 thirtiethOfFebruary = 30 | 2 << 5 | 34 << 9 | 8u << 27;
  EXPECT_EQ(DecodePanelTime1990(thirtiethOfFebruary), QDateTime(QDate(2001, 1, 1), QTime(8, 0)));
  // One less is the 29th, as the day has the lowest bits; 2023 lacks it, so the month's last day
  // is taken.
  EXPECT_EQ(DecodePanelTimeInYear(thirtiethOfFebruary - 1, 2023), QDateTime(QDate(2023, 2, 28), QTime(8, 0)));
}

TEST(PanelTime, MillisecondsAreDropped) {
  const QDateTime noon(QDate(2024, 3, 5), QTime(12, 0));
  EXPECT_EQ(EncodePanelTime2000(noon.addMSecs(999)), EncodePanelTime2000(noon));
}

TEST(PanelTime, AYearThatDoesNotFitIsRefused) {
  EXPECT_THROW(EncodePanelTime1990(QDate(2054, 1, 1).startOfDay()), RangeError);
  EXPECT_THROW(EncodePanelTime2000(QDate(1999, 12, 31).startOfDay()), RangeError);
  EXPECT_THROW(EncodePanelTime2000(QDateTime()), RangeError);
}

TEST(PanelTime, TheHourThatSummerTimeLeavesOutStaysAnEvent) {
  const InTimeZone zone("Europe/Berlin");
  // On this date clocks jump from 2:00 to 3:00, so 2:30 is read as 3:30; five days earlier it
  // exists and stays.
  const quint32 halfPastTwo = 31 | 3 << 5 | 34 << 9 | 30 << 21 | 2u << 27;
  EXPECT_EQ(DecodePanelTime1990(halfPastTwo), QDateTime(QDate(2024, 3, 31), QTime(3, 30)));
  EXPECT_EQ(DecodePanelTimeInYear(halfPastTwo, 2019), QDateTime(QDate(2019, 3, 31), QTime(3, 30)));
  EXPECT_EQ(DecodePanelTimeInYear(halfPastTwo - 5, 2024), QDateTime(QDate(2024, 3, 26), QTime(2, 30)));
}

// The first would put what a panel has kept an hour too late, and take people off the muster list.
TEST(PanelTime, OfTheHourThatComesTwiceAPanelsClockShowsTheOneThatItIs) {
  const InTimeZone zone("Europe/Berlin");
  const QDateTime first = QDateTime({2027, 10, 31}, {0, 15}, Qt::UTC).toLocalTime();
  // 00:15 and 01:15 UTC both show 2:15 in Berlin that day, so both rounds encode the same stamps.
  // The 1990 decoder must still tell them apart, while the 2000 one settles on the first.
  for (const QDateTime& now : {first, first.addSecs(3600)}) {
    const quint32 clock = EncodePanelTime1990(now), start = EncodePanelTime2000(now);
    now.toSecsSinceEpoch();  // the system reads the next time by its offset
    EXPECT_EQ(DecodePanelTime1990(clock), now);
    EXPECT_EQ(DecodePanelTime2000(start), first);
  }
}

}  // namespace
