#pragma once

#include <QDateTime>

// The two time stamps of the panels: 32 bits that go low byte first over the wire, in the computer's local time, to the
// second. ByteReader::number(4) and ByteWriter::number(stamp, 4) carry them.
//
// Reading never fails: a date that doesn't exist reads as 1 January 2001, a time that doesn't exist as midnight, each
// for itself. A year that a stamp can't hold is a RangeError when written.

// Years 1990 to 2053: events, the panel's clock.
QDateTime DecodePanelTime1990(quint32 stamp);
quint32 EncodePanelTime1990(const QDateTime& time);
// Of a stamp whose year bits carry something else. 29 February reads as the 28th in a year without it.
QDateTime DecodePanelTimeInYear(quint32 stamp, int year);

// The suite's own events happen in any year: one that doesn't fit gives 0, which stands for the time of storing.
quint32 stampOfOwnEvent(const QDateTime& time);

// Years 2000 to 2063: from when until when a user is valid.
QDateTime DecodePanelTime2000(quint32 stamp);
quint32 EncodePanelTime2000(const QDateTime& time);
