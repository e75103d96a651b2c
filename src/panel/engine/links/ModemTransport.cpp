/*
 * Between calls incoming bytes are cut into lines at each carriage return; in a call they go to
 * the frame parser.
 */
#include "panel/engine/links/ModemTransport.h"

namespace {

constexpr char kCarrierLost[] = "\r\nNO CARRIER\r";

}  // namespace

void ModemTransport::setInCall(bool isInCall) {
  isInCall_ = isInCall;
  text_.clear();
  parser_.reset();
}

void ModemTransport::arrived(const QByteArray& bytes) {
  text_ += bytes;
  if (isInCall_) {
    parse(bytes);
    if (text_.contains(kCarrierLost)) emit said("NO CARRIER");
    // The tail is kept because the message may arrive in two pieces.
    text_ = text_.right(qsizetype(sizeof kCarrierLost));
    return;
  }
  // A listener may call setInCall, which empties text_, so both are checked again each time.
  for (qsizetype end; !isInCall_ && (end = text_.indexOf('\r')) >= 0;) {
    const QString line = QString::fromLatin1(text_.first(end)).trimmed();
    text_.remove(0, end + 1);
    if (!line.isEmpty()) emit said(line);
  }
}
