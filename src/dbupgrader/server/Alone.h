#pragma once

#include <functional>

class TMyDatabase;
class UpdateContext;

// A server takes a moment to let go of a program that has ended, and longer when it must undo that one's work. So what
// depends on that is asked again for a few seconds.
bool holdsSoon(UpdateContext& context, const std::function<bool()>& condition);

// Throws, and names them, while other programs are connected to the server's database.
void requireAlone(UpdateContext& context, TMyDatabase& database);
