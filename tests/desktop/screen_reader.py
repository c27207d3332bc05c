"""Writes down what a screen reader is told: each part that gets the keyboard, and all of a window that comes to the
front. One line a part: its role, name, description and states. The argument is the file to write to."""
import sys

import pyatspi

STATES = {
    pyatspi.STATE_EXPANDED: "open",
    pyatspi.STATE_COLLAPSED: "closed",
    pyatspi.STATE_CHECKED: "on",
    pyatspi.STATE_SELECTED: "selected",
}


def describe(part):
    state = part.getState()
    # Older systems call a button that.
    role = part.getRoleName().replace("push button", "button")
    words = [role, part.name, part.description]
    words += [word for each, word in STATES.items() if state.contains(each)]
    return ", ".join(word for word in words if word)


def describe_all(part):
    if part is None or not part.getState().contains(pyatspi.STATE_SHOWING):
        return
    log.write(describe(part) + "\n")
    for child in part:
        describe_all(child)


def listen(event):
    try:
        if event.type.startswith("window:activate"):
            describe_all(event.source)
        elif event.detail1:
            log.write("> " + describe(event.source) + "\n")
    except Exception as error:  # The part may be gone by now.
        log.write(f"{error}\n")


with open(sys.argv[1], "w", buffering=1, encoding="utf-8") as log:
    pyatspi.Registry.registerEventListener(listen, "window:activate", "object:state-changed:focused")
    # Names and descriptions are read once, and again only when they are told to have changed.
    pyatspi.Registry.registerEventListener(
        lambda event: None, "object:property-change:accessible-name", "object:property-change:accessible-description")
    log.write("Listening\n")
    pyatspi.Registry.start()
