"""What is needed to copy slides from one open deck of LibreOffice to another."""
import itertools
import mmap
import re
import struct
from urllib.parse import unquote

import uno
from com.sun.star.awt import Point, Size
from com.sun.star.presentation.ClickAction import DOCUMENT, PROGRAM

HEIGHTS = "CharHeight", "CharHeightAsian", "CharHeightComplex"
INSETS = "TextLeftDistance", "TextRightDistance", "TextUpperDistance", "TextLowerDistance"


def items(collection):
    return [collection.getByIndex(i) for i in range(collection.Count)]


def comments(page):
    found = page.createAnnotationEnumeration()
    while found.hasMoreElements():
        yield found.nextElement()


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
    elif shape.ShapeType.endswith(".TableShape"):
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
    for shape in items(page) + items(page.MasterPage):
        at, size = shape.getPosition(), shape.getSize()
        scale_texts(shape, factor)  # first, since a shape may not become smaller than its text
        shape.setSize(Size(round(size.Width * factor), round(size.Height * factor)))
        shape.setPosition(Point(round(at.X * factor), round(at.Y * factor)))
    for each in items(deck.DrawPages):
        each.Width, each.Height = width, height
    return True


def name_pages(deck, number):
    """Links lead to names, which are mere places for slides without any: once a slide goes or comes, to another slide.

    No two decks may have one number, so that links of copied slides find each other, and nothing else. LibreOffice does
    not write the names.
    """
    pages = items(deck.DrawPages)
    show = deck.Presentation
    first = show.FirstPage  # Empty for a show of all slides.
    for place in range(len(pages), 0, -1):  # "Slide 10" first, as it begins like "Slide 1".
        page, name = pages[place - 1], "s%d.%d" % (number, place)
        is_first = first and page.Name == first
        page.Name = name
        if is_first:
            show.FirstPage = name


def read_links(path):
    """Where the links of a deck's file lead, by the URLs that LibreOffice takes them for."""
    start = re.compile(rb"\x10\x00\xBA\x0F(....)", re.DOTALL)  # Of the records that hold such a place.
    found = {}
    with open(path, "rb") as file, mmap.mmap(file.fileno(), 0, access=mmap.ACCESS_READ) as data:
        for record in start.finditer(data):
            length, = struct.unpack("<I", record[1])
            link = data[record.end():record.end() + min(length, 1 << 16)].decode("utf-16-le", "replace")
            found["file:///" + unquote(link.replace("\\", "/"))] = link
    return found


def mend_links(deck, path):
    """LibreOffice writes no links of shapes that it has read, and looks for files beside a deck in the root.

    Texts are left as they are: to look for links in all of them would take minutes.
    """
    links = read_links(path)

    def mend(shape):
        if getattr(shape, "OnClick", None) == PROGRAM and re.match(r"\w+:", shape.Bookmark):
            shape.OnClick, shape.Bookmark = DOCUMENT, links.get(unquote(shape.Bookmark), shape.Bookmark)
        if shape.ShapeType.endswith(".GroupShape"):
            for each in items(shape):
                mend(each)

    for page in items(deck.DrawPages) + items(deck.MasterPages) if links else ():
        for shape in items(page):
            mend(shape)


def free_name(name, decks):
    """For one more master."""
    taken = {master.Name for deck in decks for master in items(deck.MasterPages)}
    return next(each for each in ("%s %d" % (name, number) for number in itertools.count(2)) if each not in taken)


def copy_page(command, source, page, deck, masters):
    """To the end of the other deck, with its master. `command` runs a command of a deck's window, and waits for it.

    A slide would get the colours and fonts of a master that has the same name there, as most have, and dark text could
    come to stand on its dark background. `masters` holds the names that those of the source have got in the deck.
    """
    count = deck.DrawPages.Count
    master, name = page.MasterPage, page.MasterPage.Name
    if name not in masters:
        is_taken = any(each.Name == name for each in items(deck.MasterPages))
        masters[name] = free_name(name, (source, deck)) if is_taken else name
    command(source, "DiaMode")
    command(deck, "DiaMode")
    select(source, page)
    master.Name = masters[name]
    try:
        command(source, "Copy")
        select(deck, deck.DrawPages.getByIndex(count - 1))
        command(deck, "Paste")
    finally:
        master.Name = name
    if deck.DrawPages.Count != count + 1:
        raise RuntimeError("LibreOffice did not copy the slide")
    for copy, comment in zip(comments(deck.DrawPages.getByIndex(count)), comments(page)):
        copy.TextRange.String = comment.TextRange.String  # They come without their texts.
