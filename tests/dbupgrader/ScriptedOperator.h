/*
 * Plays the person at the screen during an update: each question is answered from fields the test
 * has set, and whatever was shown or asked is kept for the test to check.
 */
#pragma once

#include <QStringList>
#include <functional>

#include "dbupgrader/run/UpdateOperator.h"

// An operator whose answers are laid down beforehand.
struct ScriptedOperator : UpdateOperator {
  QStringList passwords;  // typed one after the other; then he gives up
  std::optional<CardChoice> cardChoice;
  bool flushesImages = false;
  bool stops = false;
  // Runs after the line is stored, so a handler may throw or change the answers in mid-run.
  std::function<void(const QString& line)> onLine = [](const QString&) {};

  QStringList lines, questions;

  void showStatus(const QString& line) override {
    lines += line;
    onLine(line);
  }
  void showProgress(Gauge, qint64, qint64) override {}
  bool wantsToStop() override { return stops; }

  std::optional<QString> askMasterPassword(const QString& whyAgain) override {
    // With an empty whyAgain, trimmed() leaves just "password".
    questions += ("password " + whyAgain).trimmed();
    return passwords.isEmpty() ? std::nullopt : std::optional(passwords.takeFirst());
  }
  std::optional<CardChoice> askCardOptions(const QString&) override {
    questions += "cards";
    return cardChoice;
  }
  bool askToFlushImages(const QString& question) override {
    questions += question;
    return flushesImages;
  }
};
