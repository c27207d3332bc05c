import com.orvid.pictara.CatalogCollection;
import com.orvid.pictara.Records;
import java.nio.file.Files;
import java.util.ArrayList;
import java.util.List;

/** Deletes the copies of files by their names, and what lies in a category for that. */
final class CleanUpTest {
  public static void main(String[] arguments) throws Exception {
    Archive.test(CleanUpTest::run);
  }

  private static void run(Archive archive) throws Exception {
    List<String> originals = new ArrayList<>();
    for (int i = 0; i < archive.size; ++i) {
      String name = i == 0 ? "M\u00fcller.txt" : "t" + i + ".txt";
      archive.write("originals/" + name);
      if (i % 4 != 0) archive.write("copies/" + name);
      originals.add(name);
    }
    originals.sort(null);
    CatalogCollection catalog = archive.newCatalog("CleanUp");
    catalog.catalogAsset1(archive.asset("originals"), null, null, 0);
    catalog.catalogAsset1(archive.asset("copies"), null, null, 0);

    int[] copies = catalog.findCategoryIDs1("Category Name\tis\tcopies", 0);
    int copied = catalog.findMatchingRecords(copies, 0);
    assert copied == archive.folder.resolve("copies").toFile().list().length : copied;
    Records found = catalog.getRecords();
    for (String name : List.of("Muller.txt", "M\u00fcller.txt", "t4.txt", "T5.TXT", "")) {
      Check.fails(8008, () -> found.removeRecordByName1(name, true));
    }
    Check.fails(8008, () -> catalog.removeRecord1("t4.txt"));
    for (String name : originals) {
      if (Files.exists(archive.folder.resolve("copies/" + name))) found.removeRecordByName1(name, true);
    }
    assert found.countRecords() == 0 && archive.folder.resolve("copies").toFile().list().length == 0;

    int[] trash = catalog.findCategoryIDs1("Category Name\tis\tTrash", 0);
    assert trash.length == 0;
    for (int mode = 0; mode < 3; ++mode) {
      catalog.findAll();
      int all = catalog.getRecords().countRecords();
      int count = catalog.findMatchingRecords(trash, mode);
      assert count == (mode == 2 ? all : 0) : mode + ": " + count;
    }
    List<String> left = archive.exported(catalog, "Record Name");
    assert left.equals(originals) : left;
    for (String name : originals) assert Files.exists(archive.folder.resolve("originals/" + name)) : name;
    catalog.close();
  }
}
