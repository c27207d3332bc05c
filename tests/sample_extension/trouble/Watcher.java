package trouble;

import com.orvid.pictara.Asset;
import com.orvid.pictara.AssetEnumeration;
import com.orvid.pictara.Categories;
import com.orvid.pictara.Category;
import com.orvid.pictara.Fields;
import com.orvid.pictara.GUID;
import com.orvid.pictara.Pack;
import com.orvid.pictara.PictaraSession;
import com.orvid.pictara.Record;
import com.orvid.pictara.Records;
import com.orvid.pictara.modules.ModuleRegistry;
import com.orvid.pictara.modules.NativeModule;
import com.orvid.pictara.plx.PLX;
import com.orvid.pictara.ui.Application;
import com.orvid.pictara.ui.CategoryCollection;
import com.orvid.pictara.ui.Menu;
import com.orvid.pictara.ui.MenuItem;
import com.orvid.pictara.ui.RecordCollection;
import com.orvid.pictara.utils.JPack;
import java.io.IOException;
import java.io.UncheckedIOException;
import java.nio.file.Files;
import java.nio.file.Path;
import java.nio.file.StandardOpenOption;
import java.util.function.Supplier;

/**
 * Writes what it hears of the catalog that the property "watcher.catalog" names into a file beside it, line by line. The
 * folder "Files" there has a file to catalog.
 */
public final class Watcher implements PLX {
  private static final GUID RECORD_NAME = new GUID("{AF4B2E00-5F6A-11D2-8F20-0000C0E166DC}");
  private static final GUID FILE_STORE = new GUID("{E187FB27-635D-46FE-B601-510C7226ABDB}");

  private final String catalog = System.getProperty("watcher.catalog");
  private boolean begun;

  @Override
  public void start() {
    if (catalog == null) return;
    Application program = Application.getInstance();
    program.addListener(
        new Application.Listener() {
          @Override
          public void frontCollectionChanged() {
            if (begun) return;
            begun = true;
            try {
              begin(program.newRecordCollection(catalog));
            } catch (RuntimeException problem) {
              note(problem.toString());
            }
          }

          @Override
          public void contextMenuCreated(
              RecordCollection records, CategoryCollection categories, Menu menu, boolean forSelection) {
            if (categories == null) return;
            Menu more = new Menu("More");
            more.addMenuItem(0, watch("Category Name", () -> categories.getSelectedCategory(0).getFields()));
            menu.addSubMenu(0, more);
          }

          @Override
          public void contextMenuDeleted(
              RecordCollection records, CategoryCollection categories, Menu menu, boolean forSelection) {
            note("context menu closed");
          }
        });
  }

  /** Notes the name of what it is chosen for. */
  private MenuItem watch(String nameField, Supplier<Fields> selected) {
    MenuItem item = new MenuItem("Watch");
    item.addListener(
        new MenuItem.Listener() {
          @Override
          public void handleAction() {
            note("chosen for " + selected.get().getField1(nameField).getValue());
          }
        });
    return item;
  }

  private void begin(RecordCollection window) {
    CategoryCollection tree = window.getCurrentCategoryCollection();
    listen(window, tree);
    Menu menu = window.getContextMenu();
    menu.removeMenuItemAt(0);
    menu.addMenuItem(1, watch("Record Name", () -> window.getSelectedRecords().getRecord(0).getFields1()));
    int catalogID = window.getCatalogIDs()[0];
    Records records = window.getRecordsByCatalogID(catalogID);
    Record record = records.getRecord(0);
    record.getFields1().getFieldByID1(RECORD_NAME).setValue("renamed");
    record.save();
    Categories categories = tree.getCategoriesByCatalogID(catalogID);
    Category category = categories.newCategory1("Pets");
    category.getFields().getField1("Category Name").setValue("Animals");
    categories.removeCategoryByID(category.getID());

    PictaraSession session = window.getPictaraSession();
    Path folder = Path.of(catalog).resolveSibling("Files");
    window
        .getCatalogCollectionByCatalogID(catalogID)
        .catalogAsset1(new Asset(session, folder.resolve("note.txt").toString(), null), null, null, 0);
    window.findAll();
    note("records: " + window.countRecords());
    useActions(session, window);
    records.removeRecordByID(record.getID());
  }

  /** These work on what the window shows, and ask the user. */
  private void useActions(PictaraSession session, RecordCollection window) {
    NativeModule store = ModuleRegistry.getNativeModules(session).getNativeModuleByID(FILE_STORE);
    Pack parameters = new Pack((byte[]) null);
    parameters.initializeAsRecord();
    JPack edited = store.showParametersDialog(new JPack(parameters.getData(0)));
    note("parameters: " + (edited != null));
    Record cataloged = window.getRecord(window.countRecords() - 1);
    AssetEnumeration made = cataloged.doActionNative("Pack into a ZIP Archive", null);
    note("made: " + made.hasMoreAssets());
  }

  private void listen(RecordCollection records, CategoryCollection tree) {
    records.addListener(
        new RecordCollection.Listener() {
          @Override
          public void recordAdded(int recordID, int catalogID) {
            note("record added");
          }

          @Override
          public void recordModified(int recordID, int catalogID) {
            note("record modified");
          }

          @Override
          public void recordDeleted(int recordID, int catalogID) {
            note("record deleted");
          }

          @Override
          public void selectionChanged() {
            note("records selected");
          }

          @Override
          public void thumbnailClicked(int recordID) {
            note("record clicked");
          }
        });
    tree.addListener(
        new CategoryCollection.Listener() {
          @Override
          public void categoryAdded(int categoryID, int catalogID) {
            note("category added");
          }

          @Override
          public void categoryModified(int categoryID, int catalogID) {
            note("category modified");
          }

          @Override
          public void categoryDeleted(int categoryID, int catalogID) {
            note("category deleted");
          }
        });
  }

  private void note(String line) {
    try {
      Files.writeString(
          Path.of(catalog + ".txt"), line + "\n", StandardOpenOption.CREATE, StandardOpenOption.APPEND);
    } catch (IOException problem) {
      throw new UncheckedIOException(problem);
    }
  }
}
