#include <unistd.h>

#include <QCoreApplication>
#include <QSocketNotifier>

#include "beeper/Loudspeaker.h"

// Beeps once for each byte that it reads, and answers each with '1', or with '0' where no sound can be played. It is a
// program of its own because the way to a sound server that ends or hangs may hang with it.
int main(int argc, char** argv) {
  QCoreApplication application(argc, argv);
  Loudspeaker loudspeaker;
  QSocketNotifier wanted(STDIN_FILENO, QSocketNotifier::Read);
  QObject::connect(&wanted, &QSocketNotifier::activated, &application, [&] {
    char wish;
    if (::read(STDIN_FILENO, &wish, 1) != 1) _exit(0);
    const char answer = loudspeaker.beep() ? '1' : '0';
    if (::write(STDOUT_FILENO, &answer, 1) != 1) _exit(0);
  });
  return application.exec();
}
