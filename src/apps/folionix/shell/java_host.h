// The one seam between the program and a host for Java extensions: the shell reports here what extensions may want to
// hear or to take over. As it stands the class is the host of a program without extensions. A host learns of changed
// records and categories from the collection of a window that it has been told of. Main thread only.
#pragma once

#include <cstdint>

class CCatalogCollection;
class CXString;
class ZT_Menu;

class JavaHost {
 public:
  virtual ~JavaHost() = default;

  static JavaHost& current();
  /// The host is not owned. Null goes back to running without extensions.
  static void install(JavaHost* host);

  /// These two answer true when an extension has taken over; a catalog it then removes itself, with RemoveCatalog. A
  /// command that it leaves alone is offered again by each commander that it reaches.
  virtual bool handleCommand(int32_t /*command*/) { return false; }
  virtual bool catalogClosing(int32_t /*windowID*/, int32_t /*catalogID*/) { return false; }
  /// Whether an extension has an enabled action of its own for the command.
  virtual bool hasCustomAction(int32_t /*command*/) { return false; }
  /// False when there is nobody to answer.
  virtual bool callPlugIn(const CXString& /*plugInClass*/, const CXString& /*command*/, CXString* /*result*/,
                          CXString* /*errorText*/) {
    return false;
  }

  virtual void catalogOpened(int32_t /*windowID*/, int32_t /*catalogID*/) {}
  virtual void frontCollectionChanged(int32_t /*windowID*/) {}
  virtual void recordSelectionChanged(int32_t /*windowID*/) {}
  virtual void categorySelectionChanged(int32_t /*windowID*/) {}
  /// Before the menu is shown; entries may be added.
  virtual void contextMenuCreated(int32_t /*windowID*/, ZT_Menu& /*menu*/) {}
  virtual void catalogingStarted(CCatalogCollection& /*catalog*/) {}
  virtual void catalogingFinished(CCatalogCollection& /*catalog*/) {}
};

inline bool DispatchCommandToJava(int32_t command) { return JavaHost::current().handleCommand(command); }
