import com.orvid.pictara.CatalogCollection;
import com.orvid.pictara.Categories;
import com.orvid.pictara.MultiCatalogCollection;
import com.orvid.pictara.Record;
import com.orvid.pictara.Records;
import java.nio.file.Files;
import java.nio.file.Path;
import java.util.ArrayList;
import java.util.Arrays;
import java.util.List;

/** Copies records with their captions and categories from one catalog into another. */
final class TransferTest {
  public static void main(String[] arguments) throws Exception {
    Archive.test(TransferTest::run);
  }

  private static void run(Archive archive) throws Exception {
    List<String> expected = new ArrayList<>();
    for (int i = 0; i < archive.size; ++i) {
      archive.write("files/t" + i + ".txt");
      expected.add("t" + i + ".txt | caption " + i + " | Places:Rome");
    }
    expected.sort(null);
    CatalogCollection source = archive.newLocalCatalog("Source");
    source.catalogAsset1(archive.asset("files"), null, null, 0);
    source.findAll();
    Categories places = source.getCategories().newCategory1("Places").getSubCategories();
    int rome = places.newCategory1("Rome").getID();
    CatalogCollection target = archive.newCatalog("Target");
    target.getRecords().newRecord().deleteRecord();  // so that the numbers of the records differ
    Records records = source.getRecords();
    for (int i = 0; i < archive.size; ++i) {
      Record record = records.getRecord1("t" + i + ".txt");
      record.getFields1().getField1("Caption").setValue("caption " + i);
      record.getCategories().addRecordCategory(rome);
      record.save();
      target.getRecords().addRecord(record);
      Check.fails(2, () -> target.addRecord(record));
    }
    List<String> stored = archive.exported(target, "Record Name", "Caption");
    assert stored.equals(expected) : stored;
    assert archive.exported(source, "Record Name", "Caption").equals(expected);

    target.removeRecord(0);
    target.addRecord(target.newCatalogCollectionAllRecords().getRecords().getRecord(0));
    assert target.getRecords().countRecords() == archive.size;
    if (!archive.isServed()) testCollectionFile(archive, source);
    target.close();
    source.close();
  }

  /** A collection or an export takes no catalog's place, whether that is open or not. */
  private static void testCollectionFile(Archive archive, CatalogCollection source) throws Exception {
    Path closed = archive.folder.resolve("Closed.kcf");
    archive.newLocalCatalog("Closed").close();
    byte[] content = Files.readAllBytes(closed);
    MultiCatalogCollection collection = archive.session().newMultiCatalogCollection();
    collection.addCatalogCollection(source);
    for (Path catalog : new Path[] {closed, archive.folder.resolve("Source.kcf")}) {
      Check.fails(45254, () -> collection.saveN(catalog.toString()));
      Check.fails(45254, () -> source.getRecords().exportRecordsToPath(catalog.toString(), true));
      Check.fails(45254, () -> source.getRecords().getRecord(0).exportRecordToPath(catalog.toString(), true));
      Check.fails(45254, () -> source.getCategories().exportCategories(catalog.toString(), true));
    }
    assert Arrays.equals(content, Files.readAllBytes(closed));
    for (int i = 0; i < 2; ++i) collection.saveN(archive.folder.resolve("Both.kfc").toString());
  }
}
