// What a preview view asks of the views that take turns in it, and what they may ask of it. Main thread only.
#pragma once

#include <optional>

#include "apps/folionix/records/collection_data.h"
#include "framework/commander/commander.h"
#include "framework/messages/broadcaster.h"
#include "framework/panes/view.h"
#include "services/preferences/application_preferences.h"

struct IAssetAccess;

/// The picture, page, zoom, rotation or movie has changed.
inline constexpr auto kMessageType_PreviewChanged = static_cast<ZT_MESSAGE_TYPE>(-102);
/// The number in that message that asks a window not to follow the content's size.
inline constexpr int32_t kPreviewMessage_KeepWindowSize = 1;

class PreviewHost {
 public:
  /// Those for preview windows, or else those for the preview in a collection window.
  virtual tPreviewPreferencesRec GetPreviewPreferences() const = 0;
  virtual gui::Color GetPreviewBackground() const = 0;
  /// The most room that the content can have: its own, or more where the window can grow.
  virtual ZT_Size GetAvailableSize() const = 0;
  virtual bool IsInPreviewWindow() const = 0;

 protected:
  ~PreviewHost() = default;
};

/// A view that plays movies. While it is shown it has the keyboard, and is offered every command first.
class PreviewMovieContent {
 public:
  virtual ZT_View& AsView() = 0;
  virtual ZT_M_Commander& AsCommander() = 0;
  /// Sends kMessageType_PreviewChanged.
  virtual ZT_M_Broadcaster& AsBroadcaster() = 0;

  /// Called while the view is hidden. False, and quickly so, for an asset that is no movie or sound.
  virtual bool OpenMovie(const tRecordRec& record, IAssetAccess* access) = 0;
  /// Does nothing without a movie.
  virtual void ReleaseMovie() = 0;
  virtual CXString GetTitle() const = 0;
  /// Of the zoomed movie with its controls.
  virtual ZT_Size GetPreferredSize() const = 0;
  /// Zooms as the preferences say.
  virtual void FitContent() = 0;

 protected:
  ~PreviewMovieContent() = default;
};

/// The name of an asset, as titles show it.
CXString previewAssetName(IAssetAccess* access);
