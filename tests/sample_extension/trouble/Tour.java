package trouble;

import com.orvid.pictara.GUID;
import com.orvid.pictara.MultiCatalogCollection;
import com.orvid.pictara.PictaraException;
import com.orvid.pictara.Records;
import com.orvid.pictara.plx.PLX;
import com.orvid.pictara.ui.Application;
import com.orvid.pictara.ui.CategoryCollection;
import com.orvid.pictara.ui.Menu;
import com.orvid.pictara.ui.MenuBar;
import com.orvid.pictara.ui.MenuItem;
import com.orvid.pictara.ui.RecordCollection;
import com.orvid.pictara.ui.RecordCollections;
import com.orvid.pictara.ui.Toolbar;
import com.orvid.pictara.ui.ToolbarButton;
import java.io.IOException;
import java.io.UncheckedIOException;
import java.nio.file.Files;
import java.nio.file.Path;
import java.util.ArrayList;
import java.util.Arrays;
import java.util.List;
import java.util.Objects;

/**
 * Works through the windows of the program with the catalog that the property "tour.catalog" names. It has the records c,
 * a and b in this order, and the categories People with Ann below it, and Places; "tour.people" is the ID of the first.
 * Writes what is not as it should be beside the catalog, and quits the program.
 */
public final class Tour implements PLX {
  private static final GUID RECORD_NAME = new GUID("{AF4B2E00-5F6A-11D2-8F20-0000C0E166DC}");
  private static final int DUPLICATE_WINDOW = 611;

  private final List<String> faults = new ArrayList<>();
  private boolean begun;

  @Override
  public void start() {
    if (System.getProperty("tour.catalog") == null) return;
    Application program = Application.getInstance();
    program.addListener(
        new Application.Listener() {
          @Override
          public void frontCollectionChanged() {
            if (begun) return;
            begun = true;
            visit(program, System.getProperty("tour.catalog"));
          }
        });
  }

  private void visit(Application program, String catalog) {
    try {
      RecordCollection records = program.newRecordCollection(catalog);
      visitWindows(program, records);
      visitRecords(records);
      visitSelection(records);
      visitFinds(records, catalog);
      visitCategories(records, records.getCurrentCategoryCollection(), catalog);
      visitMenus(program, records);
      visitToolbar(program);
      close(records);
    } catch (Throwable problem) {
      faults.add(problem + " " + Arrays.toString(problem.getStackTrace()));
    }
    try {
      Files.write(Path.of(catalog + ".txt"), faults);
    } catch (IOException problem) {
      throw new UncheckedIOException(problem);
    }
    program.quit();
  }

  private void visitWindows(Application program, RecordCollection records) {
    RecordCollections windows = program.getRecordCollections1();
    expect("windows", 2, windows.countRecordCollections());
    expect("second window", records, windows.getRecordCollection(1));
    fails(51107, () -> windows.getRecordCollection(2));
    expect("front window", records, program.getCurrentRecordCollection());
    expect("parent", windows, records.getParent());
    expect("program", program, windows.getParent());
    RecordCollection copy = records.cloneRecordCollection();
    expect("a copy", false, copy.equals(records));
    expect("records of the copy", 3, copy.countRecords());
    copy.closeN();
  }

  private void visitRecords(RecordCollection records) {
    int catalogID = records.getCatalogIDs()[0];
    expect("catalogs", 1, records.countCatalogs());
    expect("catalog", records.getCatalogCollectionByCatalogID(catalogID), records.getCatalogCollection(2));
    expect("a listed record", true, records.containsRecordByID(catalogID, idAt(records, 0)));
    expect("an unknown record", false, records.containsRecordByID(catalogID, 999));
    expect("server", null, records.getServer());
    records.setSorting(RECORD_NAME);
    expect("sorting", RECORD_NAME, records.getSorting());
    expect("sorted", "2 3 1", order(records));
    records.setSortDirection(1);
    expect("backwards", "1 3 2", order(records));
    records.setSortDirection(0);
    records.removeRecord(catalogID, 3);
    expect("without b", "2 1", order(records));
    records.findAll();
  }

  private void visitSelection(RecordCollection records) {
    records.deselectAll();
    records.selectRecord(1);
    expect("selected", "false true false", selection(records));
    RecordCollection selected = records.getSelectedRecords();
    records.selectAll();
    records.deselectRecord(0);
    expect("others selected", "false true true", selection(records));
    expect("count of selected", 2, records.countSelectedRecords1());
    expect("catalogs of selected", 1, records.getSelectedRecordsCatalogIDsN().length);
    expect("snapshot", "3", order(selected));
    fails(51029, () -> selected.getRecord(1));
    fails(51029, () -> records.selectRecord(3));
    expect("snapshot is the view", false, selected.equals(records));

    MultiCatalogCollection all = records.getMultiCatalogCollection();
    MultiCatalogCollection few = selected.getMultiCatalogCollection();
    expect("counts", "3 1", all.countRecords() + " " + few.countRecords());
    int catalogID = selected.getRecordCatalogID(0);
    expect("records of the catalog", 3, records.getRecords(0).countRecords());
    for (Records one : List.of(selected.getRecords(0), selected.getRecordsByCatalogID(catalogID), few.getRecords(0),
        few.getRecordsByCatalogID(catalogID))) {
      expect("selected of the catalog", 1, one.countRecords());
      expect("the same record", selected.getRecord(0), one.getRecord(0));
    }
    expect("place in the view", 1, all.indexOf(selected.getRecord(0)));
    expect("place in the snapshot", 0, few.indexOf(selected.getRecord(0)));
    expect("place of another", -1, few.indexOf(records.getRecord(0)));
  }

  private void visitFinds(RecordCollection records, String catalog) throws IOException {
    expect("found", 1, records.find("\"Record Name\" == a", 0));
    expect("is found", "2", order(records));
    expect("nothing found", 0, records.find("\"Record Name\" == z", 0));
    expect("no filter", null, records.setRecordLiveFilter1("\"Record Name\" == c"));
    expect("not filtered yet", 0, records.countRecords());
    records.findAll();
    expect("filtered", "1", order(records));
    expect("filter", "\"Record Name\" == c", records.setRecordLiveFilter1(""));
    records.findAll();
    expect("all", 3, records.countRecords());

    records.deselectAll();
    records.selectRecord(0);
    records.getSelectedRecords().exportRecordsToPath(catalog + ".kre", true);
    expect("lines of the export", 1, Files.readString(Path.of(catalog + ".kre")).split("\ta\t|\ta\n", -1).length - 1);
    records.importRecordsFromPath(records.getCatalogIDs()[0], catalog + ".kre", null);
    expect("with the import", 4, records.countRecords());
    records.getRecord(3).deleteRecord();
    records.findAll();
    expect("without it", 3, records.countRecords());
    records.saveN(catalog + ".kfc");
    expect("saved", true, Files.exists(Path.of(catalog + ".kfc")));
  }

  private void visitCategories(RecordCollection records, CategoryCollection tree, String catalog) throws IOException {
    int catalogID = tree.getCatalogIDs()[0];
    int people = Integer.getInteger("tour.people");
    expect("categories", true, tree.getCategoriesByCatalogID(catalogID) != null);
    int ann = people + 1;
    expect("its window", records, tree.getParent());
    expect("the first tab", tree, records.getCategoryCollection2(records.getCategoryCollectionNames()[0]));
    fails(51037, () -> records.getCategoryCollection2("no such tab"));

    tree.collapseAll();
    tree.expand(0);
    int row = tree.getCategoryIndex(catalogID, people);
    expect("hidden", -1, tree.getCategoryIndex(catalogID, ann));
    expect("collapsed", true, tree.isCollapsed(row));
    tree.expand(row);
    expect("expanded", true, tree.isExpanded(row));
    expect("shown", row + 1, tree.getCategoryIndex(catalogID, ann));
    tree.deselectAll();
    tree.selectCategory(row + 1);
    expect("selected category", ann, tree.getSelectedCategory(0).getID());
    fails(51029, () -> tree.getSelectedCategory(1));
    tree.exportCategoriesToPath(catalog + ".kce", false, true);
    String exported = Files.readString(Path.of(catalog + ".kce"));
    expect("exported", "true", String.valueOf(exported.contains("Ann")));
    tree.collapse(row);
    expect("selected below", 0, tree.countSelectedCategories());

    expect("found categories", 1, tree.findCategories("\"Category Name\" == Places", 0));
    expect("gone", -1, tree.getCategoryIndex(catalogID, ann));
    tree.findAllCategories();
    tree.expandAll();
    expect("back again", true, tree.getCategoryIndex(catalogID, ann) > 0);
    expect("context menu", true, tree.getSelectionContextMenu().countMenuItems() > 1);
    tree.removeCategory(catalogID, ann);
    records.showCategories(false);
    fails(51043, records::countCategoryCollections);
    fails(3003, tree::countSelectedCategories);
    records.showCategories(true);
  }

  private void visitMenus(Application program, RecordCollection records) {
    MenuBar bar = program.getMenuBar1();
    RecordCollections windows = program.getRecordCollections1();
    int openWindows = windows.countRecordCollections();
    MenuItem duplicate = bar.findMenuItem(DUPLICATE_WINDOW);
    duplicate.useCustomActionHandler(true);
    duplicate.defaultActionHandler();
    duplicate.useCustomActionHandler(false);
    expect("windows by the program", openWindows + 1, windows.countRecordCollections());
    windows.getRecordCollection(openWindows).closeN();
    expect("no such command", null, bar.findMenuItem(987654));

    Menu menu = new Menu("Tour");
    MenuItem item = new MenuItem("First");
    expect("no parent", null, item.getParent());
    fails(8000, () -> item.getMenu().getName());
    item.setShortcut('a', 4);
    expect("shortcut", "A4", item.getShortcut() + String.valueOf(item.getShortcutModifier()));
    menu.addMenuItem(0, item);
    menu.addSeparator(1);
    menu.addSubMenu(2, new Menu("Below"));
    expect("items", 3, menu.countMenuItems());
    expect("separator", true, menu.getMenuItem(1).isSeparator());
    expect("sub-menu", "Below", menu.getMenuItem(2).getSubMenu().getName());
    expect("entry of the sub-menu", menu.getMenuItem(2), menu.getMenuItem(2).getSubMenu().getParent());
    expect("menu of an item", menu, item.getParent());
    fails(51029, () -> menu.getMenuItem(3));
    bar.addMenu(1, menu);
    expect("in the bar", menu, bar.getMenuByID(menu.getID()));
    expect("the bar", bar, menu.getParent());
    bar.removeMenu(menu);
    expect("removed", null, bar.findMenuItem(item.getCommand()));
    expect("record menu", true, records.getContextMenu().countMenuItems() > 5);
  }

  private void visitToolbar(Application program) {
    Toolbar bar = program.getToolbar1();
    int count = bar.countButtons();
    ToolbarButton first = bar.getButton(0);
    ToolbarButton made = new ToolbarButton(first.getPixmapPack(0));
    made.setActionCommand("tour");
    made.setTooltip("Tour");
    bar.addButton(count, made);
    expect("button", made, bar.getButtonByID(made.getCommand()));
    expect("texts", "tour Tour", bar.getButton(count).getActionCommand() + " " + made.getTooltip());
    expect("picture", true, made.getPixmapPack(0) != null);
    fails(1003, () -> made.setPixmapPack(0, new com.orvid.pictara.Pack((byte[]) null)));
    fails(1003, () -> made.setPixmapPack(9, first.getPixmapPack(0)));
    fails(1003, () -> bar.addButton(0, made));
    bar.addSeparator(count);
    expect("separator", "true -1 ", bar.getButton(count).isSeparator() + " " + bar.getButton(count).getCommand() + " "
        + bar.getButton(count).getTooltip());
    bar.removeButtonAt(count);
    bar.removeButtonAt(count);
    fails(51043, made::getCommand);
    fails(51029, () -> bar.removeButtonAt(count));
    fails(51029, () -> bar.getButton(count));
  }

  private void close(RecordCollection records) throws InterruptedException {
    CategoryCollection tree = records.getCurrentCategoryCollection();
    MultiCatalogCollection collection = records.getMultiCatalogCollection();
    int tab = tree.getID();
    records.closeN();
    for (int i = 0; i < 200 && records.hashCode() != 0; ++i) Thread.sleep(50);
    fails(3003, records::countRecords);
    fails(3003, records::selectAll);
    fails(3003, collection::findAll);
    fails(51107, tree::countSelectedCategories);
    expect("tab", tab, tree.getID());
  }

  // ---- Checks

  private static int idAt(RecordCollection records, int index) {
    return records.getRecord(index).getID();
  }

  private static String order(RecordCollection records) {
    List<String> ids = new ArrayList<>();
    for (int i = 0; i < records.countRecords(); ++i) ids.add(String.valueOf(idAt(records, i)));
    return String.join(" ", ids);
  }

  private static String selection(RecordCollection records) {
    List<String> selected = new ArrayList<>();
    for (int i = 0; i < records.countRecords(); ++i) selected.add(String.valueOf(records.isRecordSelected(i)));
    return String.join(" ", selected);
  }

  private void expect(String what, Object wanted, Object found) {
    if (!Objects.equals(wanted, found)) faults.add(what + ": " + found + " and not " + wanted);
  }

  private void fails(int code, Runnable call) {
    try {
      call.run();
      faults.add("No error " + code + " at " + new Throwable().getStackTrace()[1]);
    } catch (PictaraException problem) {
      if (problem.getCode() != code) {
        faults.add("Error " + problem.getCode() + " and not " + code + " at " + new Throwable().getStackTrace()[1]);
      }
    }
  }
}
