/*
 * Puts a batch of commands into site.queue, at once when it holds up to 1000, otherwise through a
 * Steps object that adds about a thousand per step. That object is a child of the queue, named
 * "Controls" unless it writes status requests, and a later call that finds the name waits for its
 * finished signal and then starts over. The commands must come sorted by panel.
 */
#include "windows/control/QueueInSteps.h"

#include <algorithm>

#include "core/site/Failures.h"
#include "core/site/TDataModule1.h"

bool queueInSteps(TDataModule1& site, std::vector<Command> commands) {
  constexpr size_t kAtOnce = 1000;  // and the rest of the last one's panel
  const QString controls = "Controls";
  if (commands.size() > kAtOnce) {
    CommandCount count;
    for (const Command& command : commands) count.add(command);
    if (!site.queue.checkRoom(count)) return false;
  }
  if (const auto* earlier = site.queue.findChild<Steps*>(controls)) {
    // The system is compared again when the wait ends, so commands meant for the former system are
    // dropped instead of reaching the new one.
    QObject::connect(earlier, &Steps::finished, &site.queue,
                     [&site, system = site.system(), commands = std::move(commands)] {
                       if (site.system() == system) queueInSteps(site, commands);
                     });
    return true;
  }
  if (commands.size() <= kAtOnce) return site.queue.AddCommands(commands);

  auto* steps = new Steps(site.database, &site.queue);
  if (commands.front().request != RequestType::Status) steps->setObjectName(controls);
  QObject::connect(steps, &Steps::finished, steps, [steps, &site](const LongJob::Outcome& outcome) {
    // Clearing the name first matters: waiting calls run on the same signal and would otherwise
    // find these finished steps and wait forever.
    steps->setObjectName({});
    steps->deleteLater();
    if (outcome.error) tellFailure(site.shell, *outcome.error, "Not all commands were queued.");
  });
  steps->write([&site, system = site.system(), commands = std::move(commands), next = size_t(0)]() mutable {
    if (site.system() != system) throw std::runtime_error("The system was changed.");
    const auto first = commands.begin() + std::ptrdiff_t(next);
    const int panel = commands[std::min(next + kAtOnce, commands.size()) - 1].panel;
    // A step ends between panels: if command 1000 is for panel 7 and panel 7 goes on to command
    // 1012, the step takes 1012 and next becomes 1012.
    const auto end = std::ranges::upper_bound(first, commands.end(), panel, {}, &Command::panel);
    if (!site.queue.AddCommands({first, end})) return false;
    next = size_t(end - commands.begin());
    return end != commands.end();
  });
  return true;
}
