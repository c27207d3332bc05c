/*
 * Links the objects of a thread into a stack, so they must go in reverse order, on the thread that
 * made them.
 */
#include "base/file/awaited_files.h"

#include <utility>

static thread_local AwaitedFiles* t_current = nullptr;

AwaitedFiles::AwaitedFiles(Test isAwaited) : isAwaited_(std::move(isAwaited)), outer_(std::exchange(t_current, this)) {}

AwaitedFiles::~AwaitedFiles() { t_current = outer_; }

bool AwaitedFiles::include(const std::string& path) { return t_current && t_current->isAwaited_(path); }
