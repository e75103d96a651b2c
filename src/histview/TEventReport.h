#pragma once

#include "histview/EventSource.h"
#include "histview/FoundEvents.h"
#include "reports/windows/PageJob.h"

// The pages of the events that the grid holds, under the words of their query and the name of their backup. Those of a
// cancelled one say on each page that they aren't all.
PageJob TEventReport(const EventSource& source, std::shared_ptr<const FoundEvents> events, const QString& query,
                     bool isComplete);
