"""What is needed to copy slides from one open deck of LibreOffice to another."""
import uno
from com.sun.star.awt import Point, Size

HEIGHTS = "CharHeight", "CharHeightAsian", "CharHeightComplex"
INSETS = "TextLeftDistance", "TextRightDistance", "TextUpperDistance", "TextLowerDistance"


def items(collection):
    return [collection.getByIndex(i) for i in range(collection.Count)]


def select(deck, page):
    chosen = uno.Any("[]com.sun.star.drawing.XDrawPage", (page,))
    uno.invoke(deck.CurrentController, "select", (chosen,))


def scale_text(text, factor):
    for paragraph in list(text):
        portions = [each for each in paragraph if each.String] if hasattr(paragraph, "createEnumeration") else []
        # An empty paragraph takes up room too. All heights are read first, since those of a portion follow its paragraph's.
        for part, heights in [(each, [getattr(each, name) for name in HEIGHTS]) for each in portions or [paragraph]]:
            for name, height in zip(HEIGHTS, heights):
                setattr(part, name, height * factor)


def scale_texts(shape, factor):
    if shape.supportsService("com.sun.star.drawing.GroupShape"):
        for each in items(shape):
            scale_texts(each, factor)
    elif shape.supportsService("com.sun.star.drawing.TableShape"):
        table = shape.Model
        for row in range(table.RowCount):
            for column in range(table.ColumnCount):
                scale_text(table.getCellByPosition(column, row), factor)
    elif hasattr(shape, "String"):
        scale_text(shape, factor)
        for name in INSETS:
            setattr(shape, name, round(getattr(shape, name) * factor))


def fit_pages(deck, page, pattern):
    """Between decks of different sizes a paste would ask a question, and then do nothing. Whether anything changed."""
    width, height = pattern.Width, pattern.Height
    if (page.Width, page.Height) == (width, height):
        return False
    factor = min(width / page.Width, height / page.Height)
    for shape in items(page):
        at, size = shape.getPosition(), shape.getSize()
        scale_texts(shape, factor)  # first, since a shape may not become smaller than its text
        shape.setSize(Size(round(size.Width * factor), round(size.Height * factor)))
        shape.setPosition(Point(round(at.X * factor), round(at.Y * factor)))
    for each in items(deck.DrawPages):
        each.Width, each.Height = width, height
    return True


def copy_page(command, source, page, deck):
    """To the end of the other deck. `command` runs a command of a deck's window, and waits for it."""
    count = deck.DrawPages.Count
    command(source, "DiaMode")
    command(deck, "DiaMode")
    select(source, page)
    command(source, "Copy")
    select(deck, deck.DrawPages.getByIndex(count - 1))
    command(deck, "Paste")
    if deck.DrawPages.Count != count + 1:
        raise RuntimeError("LibreOffice did not copy the slide")
