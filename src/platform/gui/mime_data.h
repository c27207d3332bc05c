// The bridge between numbered formats and Qt's MIME data. Main thread only.
#pragma once

#include <QMimeData>
#include <QPointer>

#include "platform/gui/transfer.h"

namespace gui {

/// Reads Qt's data, and offers nothing once that has gone.
class MimeSource final : public DataSource {
 public:
  explicit MimeSource(const QMimeData* mime) : mime_(mime) {}

  std::vector<DataFormat> formats() const override;
  std::optional<DataBytes> data(DataFormat format) const override;

 private:
  QPointer<const QMimeData> mime_;
};

/// Offers a source's data to Qt, fetching each format when it is first asked for.
class SourceMime final : public QMimeData {
 public:
  explicit SourceMime(const DataSource& source) : source_(&source), formats_(source.formats()) {}

  /// Lets go of the source. What was fetched stays available to a target that is late.
  void detach() { source_ = nullptr; }
  QStringList formats() const override;

 private:
  QVariant retrieveData(const QString& type, QMetaType) const override;

  const DataSource* source_;
  const std::vector<DataFormat> formats_;
  mutable QMimeData fetched_;
};

void putData(QMimeData& mime, DataFormat format, const DataBytes& bytes);
/// For the file managers that paste only files which are marked as copied, and not as cut.
void putCopiedFiles(QMimeData& mime, const DataBytes& files);

uint32_t effectsOf(Qt::DropActions actions);
Qt::DropActions actionsOf(uint32_t effects);

}  // namespace gui
