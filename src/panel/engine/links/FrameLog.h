#pragma once

#include <QString>

struct HostFrame;
struct PanelFrame;

// Frames as the port's log shows them. Of those that can hold codes or passwords only command and length.
QString loggable(const HostFrame& frame);
QString loggable(const PanelFrame& frame);
