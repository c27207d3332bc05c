// Print-job descriptions in XML, with the root element "JDF". Nothing is reported.
#pragma once

#include "base/text/cxstring.h"
#include "interfaces/dom/dom.h"
#include "interfaces/values/data_stream.h"
#include "platform/com/interface_ptr.h"

/// The root element; null for any other file, of which only the start is read.
CInterfacePtr<IDOMElement> openJobTicket(IDataStream* stream);
CXString readJobTicketText(IDataStream* stream);
/// One a line.
CXString templatesOf(IDOMElement* ticket);
