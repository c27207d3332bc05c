// How Qt's controls are drawn, and what its file dialogs leave alone. For this folder only.
#pragma once

class QColor;
class QStyle;

namespace gui {

QStyle* makeStyle();

/// Whether darker and lighter shades of a background can be told from it.
bool hasShades(const QColor& background);

}  // namespace gui
