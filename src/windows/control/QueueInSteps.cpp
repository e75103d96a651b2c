#include "windows/control/QueueInSteps.h"

#include <algorithm>

#include "core/site/Failures.h"
#include "core/site/TDataModule1.h"

bool queueInSteps(TDataModule1& site, std::vector<Command> commands) {
  constexpr size_t kAtOnce = 1000;
  if (commands.size() <= kAtOnce) return site.queue.AddCommands(commands);
  CommandCount count;
  for (const Command& command : commands) count.add(command);
  if (!site.queue.checkRoom(count)) return false;

  auto* steps = new Steps(site.database, &site.queue);
  QObject::connect(steps, &Steps::finished, steps, [steps, &site](const LongJob::Outcome& outcome) {
    steps->deleteLater();
    if (outcome.error) tellFailure(site.shell, *outcome.error, "Not all commands were queued.");
  });
  steps->write([&site, system = site.system(), commands = std::move(commands), next = size_t(0)]() mutable {
    if (site.system() != system) throw std::runtime_error("The system was changed.");
    const auto first = commands.begin() + std::ptrdiff_t(next);
    const auto end = std::ranges::upper_bound(first, commands.end(), first->panel, {}, &Command::panel);
    if (!site.queue.AddCommands({first, end})) return false;
    next = size_t(end - commands.begin());
    return end != commands.end();
  });
  return true;
}
