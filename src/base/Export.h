#pragma once

// Before a function that a module offers to the program that loads it: found by its plain name.
#define MORVA_EXPORT extern "C" __attribute__((visibility("default")))
