import com.orvid.pictara.CatalogCollection;
import com.orvid.pictara.Categories;
import com.orvid.pictara.PictaraException;
import com.orvid.pictara.Record;
import com.orvid.pictara.Records;
import java.nio.file.Files;
import java.nio.file.Path;
import java.util.ArrayList;
import java.util.List;

/** Files away by month: each file goes to a folder, its record into a category, and a copy of all to another disk. */
final class FilingTest {
  public static void main(String[] arguments) throws Exception {
    Archive.test(FilingTest::run);
  }

  private static void run(Archive archive) throws Exception {
    List<String> expected = new ArrayList<>();
    for (int i = 0; i < archive.size; ++i) {
      archive.write("card/t" + i + ".txt");
      expected.add("t" + i + ".txt | month " + i % 3);
    }
    expected.sort(null);
    CatalogCollection catalog = archive.newCatalog("Filing");
    catalog.catalogAsset1(archive.asset("card"), null, null, 0);
    catalog.findAll();
    Records records = catalog.getRecords();
    Categories tree = catalog.getCategories();
    int[] months = new int[3];
    for (int i = 0; i < months.length; ++i) {
      months[i] = tree.newCategory1("month " + i).getID();
      Files.createDirectories(archive.folder.resolve("2020-" + i));
    }

    for (int i = 0; i < archive.size; ++i) {
      Record record = records.getRecord1("t" + i + ".txt");
      Categories own = record.getCategories();
      record.moveAssetTo(archive.asset("2020-" + i % 3));
      String path = Archive.pathOf(record);
      assert Files.exists(Path.of(path)) && path.contains("2020-" + i % 3) : path;
      own.addRecordCategory(months[i % 3]);
      record.save();
    }
    List<String> stored = archive.exported(catalog, "Record Name");
    assert stored.equals(expected) : stored;

    testCopies(archive, catalog.getRecords());
    catalog.close();
  }

  /** Whoever deletes the originals afterwards must hear of each that was not copied. A record without one has none. */
  private static void testCopies(Archive archive, Records records) throws Exception {
    Path backup = Files.createDirectories(archive.folder.resolve("backup"));
    records.newRecord();
    Path lost = archive.folder.resolve("2020-1/t1.txt");
    Path kept = Files.move(lost, archive.folder.resolve("t1.txt"));
    try {
      records.copyAssetsTo(archive.asset("backup"));
      assert false : "Nothing is said of the missing file";
    } catch (PictaraException expected) {
      assert backup.toFile().list().length == archive.size - 1 : backup.toFile().list().length;
    }
    Files.move(kept, lost);
    Path second = Files.createDirectories(archive.folder.resolve("second"));
    records.copyAssetsTo(archive.asset("second"));
    assert second.toFile().list().length == archive.size;
    Path moved = Files.createDirectories(archive.folder.resolve("moved"));
    records.moveAssetsTo(archive.asset("moved"));
    assert moved.toFile().list().length == archive.size && !Files.exists(lost);
  }
}
