// Intrusive, doubly linked rings. The caller's structure derives from `RingElement` and stays the caller's.
#pragma once

#include <cstdint>

/// A lone element points to itself both ways.
struct RingElement {
  RingElement* next = this;
  RingElement* previous = this;
};

inline RingElement* ullInitElem(RingElement* element) {
  element->next = element;
  element->previous = element;
  return element;
}

inline RingElement* ullInsertAfterElem(RingElement* list, RingElement* element) {
  element->previous = list;
  element->next = list->next;
  list->next->previous = element;
  list->next = element;
  return list;
}

/// Before the head is at the end of the list.
inline RingElement* ullInsertBeforeElem(RingElement* list, RingElement* element) {
  ullInsertAfterElem(list->previous, element);
  return list;
}

inline void ullRemoveElem(RingElement* element) {
  element->previous->next = element->next;
  element->next->previous = element->previous;
  ullInitElem(element);
}

/// The given element counts too.
inline int32_t ullCountElems(const RingElement* list) {
  int32_t count = 1;
  for (const RingElement* element = list->next; element != list; element = element->next) ++count;
  return count;
}
