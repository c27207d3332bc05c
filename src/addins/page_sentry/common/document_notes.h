// What a module notes about a document when it is saved. Whatever the program cannot tell is left out.
#pragma once

#include "addins/page_sentry/common/host.h"
#include "addins/page_sentry/common/tag_pack.h"

/// How much a generation of the program tells.
struct NotesScope {
  /// For pictures of the first spread and page; without them, the story text and the XMP packet are left out too.
  std::span<const double> snapshotArguments{};
  bool hasPathConverter = true;

  bool isFull() const { return !snapshotArguments.empty(); }
};

/// The path of a file as the system knows it. A path that the program refuses is empty, and the user has been told.
std::u16string toSystemPath(page_host::IHost& host, const NotesScope& scope, const std::u16string& hostPath);

/// Notes all of it in the tag file of the document at `path`, which is the program's path.
void noteDocument(page_host::IHost& host, const NotesScope& scope, const page_host::UIDRef& document,
                  const std::u16string& path);
