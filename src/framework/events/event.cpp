/*
 * Hands an event's message back for delivery, leaving its position behind as the latest event
 * location.
 */
#include "framework/events/event.h"

#include "platform/gui/input.h"

gui::Point ZT_Event::sLastEventLocation;

void ZT_Event::ZTEventToWinMSG(gui::Message& message) const {
  message = message_;
  sLastEventLocation = message_.position;
}

bool ZT_Event::IsOptionKeyDown() const { return (gui::currentKeyState() & gui::kAlt) != 0; }
