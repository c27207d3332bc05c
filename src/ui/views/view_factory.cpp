#include "ui/views/view_factory.h"

#include <utility>

#include "base/util/scope_guard.h"

namespace {

// Factories are static objects of several modules, so the list must need no construction.
constinit CUI_ViewFactory* newestFactory = nullptr;

/// Layouts come from files, and must not be able to use up the stack.
constexpr int kMaxNesting = 64;
int nesting = 0;

}  // namespace

CUI_ViewFactory::CUI_ViewFactory() : next_(std::exchange(newestFactory, this)) {}

CUI_ViewFactory::~CUI_ViewFactory() {
  CUI_ViewFactory** link = &newestFactory;
  while (*link != this) link = &(*link)->next_;
  *link = next_;
}

bool CUI_ViewFactory::createInstanceFromLayout(ZT_View* superview, IPack* record, CUI_BaseView** panel) {
  if (nesting >= kMaxNesting) return false;
  const ScopedValue deeper(nesting, nesting + 1);
  for (CUI_ViewFactory* factory = newestFactory; factory; factory = factory->next_) {
    if (factory->createFromLayout(superview, record, panel)) return true;
  }
  return false;
}
