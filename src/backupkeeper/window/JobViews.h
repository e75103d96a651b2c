#pragma once

class QWidget;
class TQueue;

// The Job Queue and Job Log tabs, each with its menu.
QWidget* makeQueueView(TQueue& queue);
QWidget* makeLogView(TQueue& queue);
