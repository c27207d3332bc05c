#include "plugins/filters/pdf/document/pdf_reader.h"
#include "plugins/filters/pdf/pages/image_pixmap.h"

PdfDictionary CPDFReader::pageDictionary(uint32_t index) {
  return index < GetPageCount() ? resolveDictionary(page(index)) : PdfDictionary();
}

std::optional<CPDFReader::PageBox> CPDFReader::GetPageBox(uint32_t index) {
  const auto info = index < GetPageCount() ? GetInheritedPageInfo(page(index)) : std::nullopt;
  if (!info) return std::nullopt;
  const CPDFRect& media = *info->mediaBox;
  CPDFRect box = info->cropBox.value_or(media);
  // Nothing lies outside the medium.
  box = CPDFRect(std::max(box.left, media.left), std::max(box.bottom, media.bottom), std::min(box.right, media.right),
                 std::min(box.top, media.top));
  const bool isEmpty = box.Width() <= 0 || box.Height() <= 0;
  return PageBox{isEmpty ? media : box, info->quarterTurns.value_or(0)};
}

std::optional<CPDFRect> CPDFReader::GetRotatedPageBox(uint32_t index) {
  const auto page = GetPageBox(index);
  if (!page || page->quarterTurns % 2 == 0) return page ? std::optional(page->box) : std::nullopt;
  const CPDFRect& box = page->box;
  const double x = (box.left + box.right) / 2;
  const double y = (box.bottom + box.top) / 2;
  return CPDFRect(x - box.Height() / 2, y - box.Width() / 2, x + box.Height() / 2, y + box.Width() / 2, box.decimals);
}

CInterfacePtr<IPixmap> CPDFReader::GetPageThumbnail(uint32_t index) {
  auto image = ReadImageDictionary(pageDictionary(index)["Thumb"]);
  return image ? CPDFImagePixmap::create(*std::move(image)) : nullptr;
}
