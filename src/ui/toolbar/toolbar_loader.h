// Reads a tool bar's description, and the pictures of its buttons, from a module's resources. Main thread only.
//
//   <toolbar>
//     <color red="240" green="240" blue="240"/>
//     <button cmd="12" file="Print" group="yes"/>
//     <separator/>
//     <edit cmd="40" width="60"/>
//   </toolbar>
#pragma once

#include <cstdint>

class CUI_Toolbar;
class CUI_ToolbarButton;
class CXString;
class osFileSpec;

/// Appends the items of "<name>.xml". A file that is missing or damaged is reported by name.
bool loadToolbarItems(const CXString& name, CUI_Toolbar* toolbar, const osFileSpec& module);

/// For each picture style, the module's icon `firstIcon` + style (none for -1), or else the PNG or JPEG file with the
/// base name and the suffix "", "Disabled", "Over" or "Down". Missing pictures are no error.
extern "C" bool loadPictures(CUI_ToolbarButton* button, int32_t firstIcon, const CXString& baseName,
                             const osFileSpec* module);
