/*
 * Keeps one atomic counter, raised by one for each noted change.
 */
#include "services/preferences/options_generation.h"

#include <atomic>

namespace {

std::atomic<uint64_t> generation = 0;

}  // namespace

uint64_t optionsGeneration() { return generation; }

void noteOptionsChanged() { ++generation; }
