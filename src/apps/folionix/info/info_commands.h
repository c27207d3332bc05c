// The commands of the information views, and what a collection window asks of them. Main thread only.
#pragma once

#include <cstdint>
#include <optional>

#include "apps/folionix/preview/preview_commands.h"
#include "base/text/cxstring.h"
#include "platform/gui/message.h"

class CCollectionWindow;
class ZT_M_MenuEnabler;

// ---- Of a collection window
inline constexpr int32_t kCmd_SaveChanges = 221;
inline constexpr int32_t kCmd_ToggleRecordInfoPane = 660;
inline constexpr int32_t kCmd_ToggleCategoryInfoPane = 661;
inline constexpr int32_t kCmd_OpenCategoryInfo = 663;

// ---- Of an information view. It steps through its items as a preview does.
inline constexpr int32_t kCmd_FirstItem = kCmd_PreviewFirstRecord;
inline constexpr int32_t kCmd_PreviousItem = kCmd_PreviewPreviousRecord;
inline constexpr int32_t kCmd_NextItem = kCmd_PreviewNextRecord;
inline constexpr int32_t kCmd_LastItem = kCmd_PreviewLastRecord;
/// Four more for the same steps, in the same order.
inline constexpr int32_t kCmd_GoToFirstItem = 332;
inline constexpr int32_t kCmd_GoToLastItem = 335;
inline constexpr int32_t kCmd_WindowHelp = kCmd_PreviewHelp;

namespace info {

/// Both answer false for a command that is none of the above.
bool handleCommand(CCollectionWindow& window, int32_t command);
bool updateCommandStatus(CCollectionWindow& window, int32_t command, ZT_M_MenuEnabler* enabler);

bool hasEdits(const CCollectionWindow& window);
/// Lets the user settle the unsaved edits of all the window's information views. False when some stay.
bool confirmSaveChanges(const CCollectionWindow& window);
/// The same before a command that takes what is stored elsewhere, such as an export. The window may be null.
bool settleEditsBefore(int32_t command, const CCollectionWindow* window);
/// Whether a key or click goes into a text of what will still be shown once the window has a new connection.
bool isInTextThatStays(const CCollectionWindow& window, const gui::Message& input);
/// Has the information show what is selected now, and not at leisure, before what was typed for that goes on.
void followSelection(const CCollectionWindow& window);
/// Has the information take nothing until the window has a new connection.
void closeTexts(const CCollectionWindow& window);
/// Has information windows that have gone on to other records follow the selection again, although it is as it was.
void bringWindowsBack(const CCollectionWindow& window);
/// Gives up the edits that cannot be saved any more, because the catalogs of all their items have left the window, and
/// adds their texts.
void takeOrphanedEdits(const CCollectionWindow& window, std::optional<CXString>* texts);
/// Says why edits are lost, and lets the user copy their texts.
void tellOfLostEdits(const CXString& message, const CXString& texts, const CXString* title = nullptr);
/// Makes what is shown editable or read-only, as the user's rights are now. Views with unsaved edits wait until they
/// show something else.
void followRights(const CCollectionWindow& window);
/// Without a question.
void closeInfoWindows(const CCollectionWindow& window);

}  // namespace info
