import com.orvid.pictara.Asset;
import com.orvid.pictara.CatalogCollection;
import com.orvid.pictara.GUID;
import com.orvid.pictara.MultiCatalogCollection;
import com.orvid.pictara.Pack;
import com.orvid.pictara.Pictara;
import com.orvid.pictara.PictaraSession;
import java.nio.file.Files;
import java.nio.file.Path;
import java.util.Map;
import java.util.concurrent.BlockingQueue;
import java.util.concurrent.LinkedBlockingQueue;
import java.util.concurrent.TimeUnit;

/** The records of two catalogs in one collection. */
final class CollectionTest {
  private static final GUID NAME = new GUID("{AF4B2E00-5F6A-11D2-8F20-0000C0E166DC}");
  private static final BlockingQueue<String> events = new LinkedBlockingQueue<>();

  public static void main(String[] arguments) throws Exception {
    Pictara.start();
    PictaraSession session = new PictaraSession();
    Path folder = Pictures.folder("a.png", "b.png");
    Path catalogs = Files.createTempDirectory("catalogs");
    Asset pictures = new Asset(session, folder.toString(), null);
    CatalogCollection first = session.newCatalogCollection(catalogs.resolve("first.kcf").toString());
    CatalogCollection second = session.newCatalogCollection(catalogs.resolve("second.kcf").toString());
    first.catalogAsset1(pictures, null, null, 0);
    second.catalogAsset1(pictures, null, null, 0);

    MultiCatalogCollection both = session.newMultiCatalogCollection();
    both.addCatalogCollection(first);
    both.addCatalogCollection(second);
    int[] ids = both.getCatalogIDs();
    assert String.join(" ", both.getCatalogNames()).equals("first second");
    testFinding(both, first, ids);
    testGarbage(session, both, first);
    testOrder(both, ids);

    both.removeRecords1(new int[] {ids[1], 1});
    Check.fails(1003, () -> both.removeRecords1(new int[] {ids[0]}));
    String path = catalogs.resolve("saved.kfe").toString();
    both.saveN(path);
    assert names(session.openCollectionN(path)).equals(names(both)) && both.countRecords() == 3;
    assert !both.cloneMultiCatalogCollection().equals(both);

    testExport(both, catalogs.resolve("categories.txt"));

    testEvents(both, first, ids);
    Check.fails(45231, both::countRecords);
    Check.fails(8000, () -> both.applyRecordFilter1(both, null, null));
  }

  private static void testFinding(MultiCatalogCollection both, CatalogCollection first, int[] ids) {
    assert both.find("Record Name\tis\ta.png", 0) == 2;
    int category = first.findCategoryIDs1("Category Name\tcontains\tpictures", 0)[0];
    assert both.findMatchingRecords2(Map.of(ids[0], new int[] {category}), 0, 0) == 2;
    Check.fails(1003, () -> both.findMatchingRecords(null, 0));
    both.findAll();
    assert both.setRecordLiveFilter1("Record Name\tis\tb.png") == null && both.countRecords() == 2;
    Check.fails(45215, () -> both.setRecordLiveFilter1("((("));
    Check.fails(8010, () -> both.setRecordLiveFilter1("Record Name\tis\t"));
    assert both.countRecords() == 2;
    assert both.setRecordLiveFilter1(null).endsWith("b.png");
    assert both.countRecords() == 4 && both.indexOf(both.getRecord1(ids[1], 1)) == 2;
    Check.fails(219, () -> both.getRecord(4));
  }

  /** A collection that nobody uses any more takes no catalog from those who do. */
  private static void testGarbage(PictaraSession session, MultiCatalogCollection both, CatalogCollection first) {
    fill(session, first).finalizeNative();
    assert first.getRecords().countRecords() == 2 && both.countRecords() == 4;
    fill(session, first).close();
    assert first.getRecords().countRecords() == 2 && both.countRecords() == 4;
  }

  private static MultiCatalogCollection fill(PictaraSession session, CatalogCollection catalog) {
    MultiCatalogCollection filled = session.newMultiCatalogCollection();
    filled.addCatalogCollection(catalog);
    assert filled.countRecords() == 2;
    return filled;
  }

  private static void testOrder(MultiCatalogCollection both, int[] ids) {
    assert !both.isSortedByField1() && both.getSorting() == null;
    both.setSorting(NAME);
    assert both.getSorting().equals(NAME) && names(both).equals("a.png a.png b.png b.png ") : names(both);
    both.setSorting(null);
    assert both.getSorting() == null;
    both.moveRecord2(both.getRecord1(ids[0], 2), 0);
    assert names(both).startsWith("b.png a.png a.png") : names(both);
  }

  /** Read in one go. */
  private static String names(MultiCatalogCollection collection) {
    Pack records = new Pack(collection.getRecordFieldValues1(new GUID[] {NAME}).getData()).getPackage(0x4C697374);
    StringBuilder names = new StringBuilder();
    for (int i = 0; i < records.countItems(); ++i) {
      names.append(records.getPackageAt(i).getPackage(0x4C697374).getPackageAt(0).getString(0x56616C20)).append(' ');
    }
    return names.toString();
  }

  private static void testExport(MultiCatalogCollection both, Path file) throws Exception {
    both.exportCategoriesToPath(file.toString(), false);
    String text = Files.readString(file);
    assert text.contains("%UTF-8") && text.contains("pictures") : text;
    both.exportCategoriesToPath(file.toString(), true);
    text = Files.readString(file);
    assert !text.contains("%UTF-8") && text.contains("pictures") : text;
  }

  private static void testEvents(MultiCatalogCollection both, CatalogCollection first, int[] ids) throws Exception {
    MultiCatalogCollection.Listener listener =
        new MultiCatalogCollection.Listener() {
          @Override
          public void recordDeleted(int catalogID, int recordID) {
            events.add("deleted " + catalogID + " " + recordID);
          }

          @Override
          public void recordAdded(int catalogID, int recordID) {
            events.add("added " + catalogID + " " + recordID);
          }
        };
    both.addListener(listener);
    first.getRecords().getRecordByID(2).deleteRecord();
    assert ("deleted " + ids[0] + " 2").equals(events.poll(30, TimeUnit.SECONDS));
    both.removeListener(listener);
    first.getRecords().getRecordByID(1).deleteRecord();
    both.addListener(listener);
    int added = first.getRecords().newRecord().getID();
    assert ("added " + ids[0] + " " + added).equals(events.poll(30, TimeUnit.SECONDS));
    both.close();
    both.removeListener(listener);
  }
}
