// The preview that InDesign has stored for a document: a snapshot, or its pages one by one.
#pragma once

#include "platform/com/interface_ptr.h"
#include "plugins/filters/indesign/indd_record.h"

/// Null when there is none. With pages, the pixmap shows the first one, and answers IMultiPage.
CInterfacePtr<IPixmap> newInDesignPixmap(std::shared_ptr<const InddRecord> record, bool showSnapshot);
