import com.orvid.pictara.Asset;
import com.orvid.pictara.Catalog;
import com.orvid.pictara.CatalogCollection;
import com.orvid.pictara.GUID;
import com.orvid.pictara.Pictara;
import com.orvid.pictara.PictaraSession;
import com.orvid.pictara.Record;
import com.orvid.pictara.Records;
import java.nio.file.Files;
import java.nio.file.Path;
import java.util.ArrayList;
import java.util.Arrays;
import java.util.List;

/** A catalog that a program without windows makes, fills, searches and changes. */
final class CatalogTest {
  private static final PictaraSession session = start();
  private static final GUID NAME = new GUID("{AF4B2E00-5F6A-11D2-8F20-0000C0E166DC}");

  private static PictaraSession start() {
    Pictara.start();
    return new PictaraSession();
  }

  public static void main(String[] arguments) throws Exception {
    Path folder = Pictures.folder("a.png", "b.jpg", "c.tif");
    Path file = Files.createTempDirectory("catalogs").resolve("new.kcf");
    CatalogCollection collection = session.newCatalogCollection(file.toString());
    Check.fails(2011, () -> session.newCatalogCollection(folder.resolve("a.png").toString()));
    // What the plug-ins read from files needs a field.
    collection.getCatalog1().getRecordLayout1().getFieldDefinitions1().getFieldDefinition1("Title");
    testCataloging(collection, folder);
    testFinding(collection);
    testRecords(collection, folder);
    testSettings(collection.getCatalog1());

    testClosing(collection, file);
  }

  private static void testCataloging(CatalogCollection collection, Path folder) {
    List<String> events = new ArrayList<>();
    CatalogCollection.Listener listener =
        new CatalogCollection.Listener() {
          @Override
          public void catalogingEventAssetAdded(String name, int recordID) {
            events.add(name + " " + recordID);
            if (recordID == 1) throw new IllegalStateException("broken");
          }

          @Override
          public void catalogingEventAssetIgnored(String name) {
            events.add(name + " ignored");
          }
        };
    Thread.currentThread().setUncaughtExceptionHandler((thread, problem) -> events.add(problem.getMessage()));
    collection.addListener(listener);
    Asset pictures = new Asset(session, folder.toString(), null);
    Check.fails(1003, () -> collection.catalogAssets1(new Asset[] {pictures, null}, null, null, 0));
    Check.fails(1003, () -> collection.catalogAsset1(null, null, null, 0));
    assert events.isEmpty();
    collection.catalogAsset1(pictures, null, null, 0);
    assert events.equals(List.of("a.png 1", "broken", "b.jpg 2", "c.tif 3")) : events;
    Thread.currentThread().setUncaughtExceptionHandler(null);
    collection.removeListener(listener);
    testClosedAssets(collection, pictures);
  }

  /** They are refused, and what was found stays. */
  private static void testClosedAssets(CatalogCollection collection, Asset asset) {
    asset.close();
    Records records = collection.getRecords();
    Check.fails(2008, () -> collection.findAsset(asset));
    Check.fails(2008, () -> collection.catalogAsset1(asset, null, null, 0));
    Check.fails(2008, () -> records.copyAssetsTo(asset));
    Check.fails(2008, () -> records.moveAssetsTo(asset));
    Check.fails(2008, () -> records.getRecord(0).copyAssetTo(asset));
    assert records.countRecords() == 3;
  }

  private static void testFinding(CatalogCollection collection) {
    assert collection.find("Record Name\tis\tb.jpg", 0) == 1 && collection.containsRecordByID(2);
    assert collection.getRecords().getRecord(0).getParent().equals(collection.getRecords());
    assert collection.addRecordsByID(new int[] {1, 2, 99}) == 2;
    CatalogCollection all = collection.newCatalogCollectionAllRecords();
    assert all.getRecords().countRecords() == 3;
    all.close();
    int[] categories = collection.findCategoryIDs1("Category Name\tcontains\tpictures", 0);
    assert categories.length == 1;
    assert collection.findMatchingRecords1(categories, 0, 0) == 3;
    Check.fails(2, () -> collection.find("Record Name\tis\tb.jpg", 3));
    assert collection.findMatchingRecords(null, 0) == 0 && collection.getRecords().countRecords() == 3;

    assert collection.getSorting().isEmpty() && collection.getSortingByID() == null;
    collection.setSortingByID1(NAME);
    collection.setSortDirection(1);
    assert collection.getSorting().equals("Record Name") && collection.getSortingByID().equals(NAME);
    assert collection.getRecords().getRecord(0).getID() == 3;
    collection.moveRecordByID(1, 0);
    assert collection.getRecords().getRecord(0).getID() == 1 && collection.getSortingByID() == null;
  }

  private static void testRecords(CatalogCollection collection, Path folder) {
    Records records = collection.getRecords();
    Record first = records.getRecordByID(1);
    assert first.getAssetReference().getAsset(false, null).getAsFilePath().equals(folder.resolve("a.png").toString());
    first.renameAsset1("renamed.png", false);
    assert Files.exists(folder.resolve("renamed.png")) && records.getRecord1("renamed.png").equals(first);
    first.rotateThumbnail(90);
    first.save();
    Check.fails(254, () -> first.checkIn1("Ann", "Brighter", null, false));
    Check.fails(146, () -> first.checkOut(new Asset(session, folder.toString(), null)));
    Check.fails(28, () -> first.rollback1(1));
    records.removeRecordByID1(2, true);
    assert !Files.exists(folder.resolve("b.jpg")) && records.countRecords() == 2;
    first.deleteRecord();
    assert Files.exists(folder.resolve("renamed.png"));
    Check.fails(8008, first::getIsReadOnly);
    Check.fails(1003, () -> records.addRecord(null));
  }

  /** Whatever a program still holds, the file is free for others, and no new catalog takes its place. */
  private static void testClosing(CatalogCollection collection, Path file) throws Exception {
    Record record = collection.getRecords().getRecord(0);
    Catalog catalog = collection.getCatalog1();
    CatalogCollection other = collection.cloneCatalogCollection();
    collection.close();
    Check.fails(45231, collection::getRecords);
    Check.fails(3003, record::save);
    assert !catalog.getName().isEmpty();
    other.close();
    Check.fails(3003, catalog::getName);
    Check.fails(2011, () -> session.newCatalogCollection(file.toString()));
    assert new ProcessBuilder(System.getProperty("catalog-driver"), "check", file.toString()).start().waitFor() == 0;
  }

  private static void testSettings(Catalog catalog) {
    catalog.setNativeThumbnailSize(300);
    assert catalog.getNativeThumbnailSize() == 300;
    Check.fails(45225, () -> catalog.setNativeThumbnailSize(-1));
    catalog.setKeepCategoryNamesUnique(true);
    byte[] properties = catalog.getPropertiesPack().getData();
    catalog.setKeepCategoryNamesUnique(false);
    catalog.setKeepDeleted(true);
    catalog.setPropertiesPack(properties);
    assert catalog.getKeepCategoryNamesUnique() && !catalog.getKeepDeleted();
    assert Arrays.equals(catalog.getPropertiesPack().getData(), properties);
    Check.fails(1003, () -> catalog.setPropertiesPack(null));
    Check.fails(1003, () -> catalog.setPropertiesPack(Arrays.copyOf(properties, properties.length / 2)));
    catalog.setCentralAssetLocation(null);
    assert catalog.sendMessage1("module", null) == null;
    Check.fails(254, () -> catalog.newEmptyCopy1("copy"));
    assert catalog.getParent().getClass() == PictaraSession.class;
  }
}
