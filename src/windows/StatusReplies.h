#pragma once

#include <QByteArray>
#include <QObject>
#include <functional>

#include "core/records/RecordTypes.h"

// Hands the panels' status replies to the open windows. The first byte of a reply is its record type; every window that
// subscribed to it gets the reply, whole, until it closes. Read it with a ByteReader: its length is the panel's word.
class StatusReplies : public QObject {
  Q_OBJECT

 public:
  using QObject::QObject;
  using Parse = std::function<void(const QByteArray& reply)>;

  void subscribe(QObject* window, RecordType type, Parse parse) {
    connect(this, &StatusReplies::received, window,
            [type, parse = std::move(parse)](int code, const QByteArray& reply) {
              if (code == int(type)) parse(reply);
            });
  }

  void deliver(const QByteArray& reply) {
    if (!reply.isEmpty()) emit received(uchar(reply[0]), reply);
  }

 signals:
  void received(int code, const QByteArray& reply);
};
