// A host without a Qt application: libraryhost LIBRARY FUNCTION [TEXT] calls one function and prints its answer, which
// is a number for a function without a text and a truth value for one with.

#include <dlfcn.h>

#include <cstdio>

int main(int argc, char** argv) {
  void* library = argc > 2 ? dlopen(argv[1], RTLD_NOW) : nullptr;
  void* function = library ? dlsym(library, argv[2]) : nullptr;
  if (!function) return 1;
  std::printf("%d", argc > 3 ? reinterpret_cast<bool (*)(const char*)>(function)(argv[3])
                             : reinterpret_cast<int (*)()>(function)());
  return dlclose(library);
}
