import com.orvid.pictara.CatalogCollection;
import com.orvid.pictara.Categories;
import com.orvid.pictara.Field;
import com.orvid.pictara.PictaraException;
import com.orvid.pictara.Record;
import com.orvid.pictara.Records;
import java.util.ArrayList;
import java.util.HashMap;
import java.util.List;
import java.util.Map;

/** Brings captions and keywords from a sheet into the records, and saves after each part, so that a fault costs little. */
final class NightlyImportTest {
  public static void main(String[] arguments) throws Exception {
    Archive.test(NightlyImportTest::run);
  }

  private static void run(Archive archive) throws Exception {
    List<String> sheet = new ArrayList<>();
    List<String> expected = new ArrayList<>();
    for (int i = 0; i < archive.size; ++i) {
      String name = i == 7 ? "M\u00fcller.txt" : "t" + i + ".txt";
      archive.write("files/" + name);
      sheet.add((i == 3 ? "T3.TXT" : name) + "\tcaption " + i + "\tbeach,sea " + i % 3);
      expected.add(name + " | caption " + i + " | beach | sea " + i % 3);
    }
    sheet.add("Muller.txt\tanother person\tbeach");  // not in the archive yet
    expected.sort(null);

    CatalogCollection catalog = archive.newCatalog("Nightly");
    catalog.catalogAsset1(archive.asset("files"), null, null, 0);
    catalog.findAll();
    List<String> missing = bringIn(sheet, catalog);
    assert missing.equals(List.of("Muller.txt")) : missing;
    List<String> stored = archive.exported(catalog, "Record Name", "Caption");
    assert stored.equals(expected) : stored;
    testSharedRecord(catalog);
    catalog.close();
  }

  /** Answers the names that are no records. */
  private static List<String> bringIn(List<String> sheet, CatalogCollection catalog) {
    Categories tree = catalog.getCategories();
    Map<String, Integer> words = new HashMap<>();
    Records records = catalog.getRecords();
    List<String> missing = new ArrayList<>();
    for (String row : sheet) {
      String[] cells = row.split("\t");
      try {
        Record record = records.getRecord1(cells[0]);
        Categories own = record.getCategories();
        for (String word : cells[2].split(",")) {
          own.addRecordCategory(words.computeIfAbsent(word, name -> tree.newCategory1(name).getID()));
          record.save();
          Field caption = record.getFields1().getField1("Caption");
          if (caption.getHasValue() && caption.getValue().equals(cells[1])) continue;
          caption.setValue(cells[1]);
          record.save();
        }
      } catch (PictaraException failure) {
        assert failure.getCode() == 8008 : row + ": " + failure.getMessage();
        missing.add(cells[0]);
      }
    }
    return missing;
  }

  /** Threads that share a record lose nothing of each other. */
  private static void testSharedRecord(CatalogCollection catalog) throws InterruptedException {
    Record record = catalog.getRecords().newRecord();
    Categories own = record.getCategories();
    Categories tree = catalog.getCategories();
    Check.inThreads(() -> {
      for (int i = 0; i < 5; ++i) {
        own.addRecordCategory(tree.newCategory1(Thread.currentThread().getName() + " " + i).getID());
        record.getFields1().getField1("Title").setValue("title " + i);
        record.save();
      }
    });
    assert own.countCategories() == 20 : own.countCategories();
    assert catalog.getRecords().getRecordByID(record.getID()).getCategories().countCategories() == 20;
    own.removeCategory(0);
    record.save();
    assert catalog.getRecords().getRecordByID(record.getID()).getCategories().countCategories() == 19;
  }
}
