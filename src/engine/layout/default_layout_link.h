// The layout that new catalogs start with, shared by the whole engine. Safe to call from any thread.
#pragma once

struct IDatabasePrivate;
struct IDefaultLayoutSetup;

/// The shared layout is made on first use, and is kept while any of these lives.
class CDefaultLayoutLink {
 public:
  CDefaultLayoutLink();
  CDefaultLayoutLink(const CDefaultLayoutLink&) = delete;
  CDefaultLayoutLink& operator=(const CDefaultLayoutLink&) = delete;
  ~CDefaultLayoutLink();
};

bool getDefaultLayout(IDatabasePrivate** layout);
/// Any source of a layout will do, but only one with IDefaultLayoutSetup allows the calls below (error 8016).
bool setDefaultLayout(IDatabasePrivate* layout);

bool getDefaultLayoutSetup(IDefaultLayoutSetup** setup);
bool resetDefaultLayout();
bool saveDefaultLayoutFrom(IDatabasePrivate* catalog);
bool isDefaultLayoutUserDefined(bool* userDefined);
