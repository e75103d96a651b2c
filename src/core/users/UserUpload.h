#pragma once

#include <QList>

struct QueuedCommand;
struct TDataModule1;

// Carries out the "ULComplete" of users, and takes it out of the queue. Whom the upload hasn't confirmed becomes Void;
// nobody goes. Reading all users takes seconds, so each call does a few and queues a completion for the rest. Returns
// whom it has made Void.
QList<int> completeUserUpload(TDataModule1& site, const QueuedCommand& completion);
