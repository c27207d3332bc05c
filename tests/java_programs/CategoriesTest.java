import com.orvid.pictara.CatalogCollection;
import com.orvid.pictara.Categories;
import com.orvid.pictara.Category;
import com.orvid.pictara.Pictara;
import com.orvid.pictara.PictaraSession;
import com.orvid.pictara.Record;
import java.nio.file.Files;
import java.nio.file.Path;

/** Categories are made, moved, given to records, exported, imported and removed. */
final class CategoriesTest {
  public static void main(String[] arguments) throws Exception {
    Pictara.start();
    PictaraSession session = new PictaraSession();
    Path folder = Files.createTempDirectory("categories");
    CatalogCollection collection = session.newCatalogCollection(folder.resolve("Trees.kfe").toString());
    Categories all = collection.getCategories();
    Category animals = all.newCategory1("Animals");
    Category cats = animals.getSubCategories().newCategory1("Cats");
    Category root = collection.getCatalogRootCategory();

    assert cats.getParentCategory().equals(animals) && cats.getLevel() == 2 && root.getType() == -1;
    assert animals.getParentCategory().equals(root) && root.getParentCategory() == null && root.getFields() == null;
    Category again = all.getCategoryByID(cats.getID());
    assert again != cats && again.equals(cats) && again.hashCode() == cats.hashCode() && again.getID() == cats.getID();
    assert cats.getSubCategories().getParent().equals(cats) && all.getParent().equals(collection);

    cats.setParentCategory(null);
    assert cats.getParentCategory().equals(root);
    cats.setParentCategory(animals);
    Category alias = all.newRelatedCategoryN("Pets", cats);
    assert alias.getOriginalCategory().equals(cats);
    Check.fails(255, cats::getOriginalCategory);
    Check.fails(1003, () -> alias.setOriginalCategory(null));

    Category files = all.newWindowsDirectoryCategory("Files", "/home/ann");
    assert all.findWindowsDirectoryCategory("/home/ann").equals(files);
    all.newURLDirectoryCategory("Web", "http://example.com/a/");
    assert all.findURLSubCategoryIDs("http://example.com/").length == 1;
    Check.fails(8009, () -> all.findURLDirectoryCategory("http://example.com/b/"));
    Check.fails(8009, () -> animals.getSubCategories().getCategory(1));

    testRecord(collection, all, cats);
    testMerging(collection, all, alias);
    testFiles(session, folder, collection, all);

    all.removeCategory1("Animals");
    Check.fails(8009, cats::getName);
    Check.fails(8009, () -> all.getCategoryByID(cats.getID()));
    collection.close();
    Check.fails(3003, all::countCategories);
    Pictara.stop();
  }

  private static void testRecord(CatalogCollection collection, Categories all, Category cats) {
    Record record = collection.getRecords().newRecord();
    Categories own = record.getCategories();
    own.addRecordCategory(cats.getID());
    assert own.countCategories() == 1 && own.getCategory(0).equals(cats) && own.getParent().equals(record);
    own.removeCategoryByID(cats.getID());
    assert own.countCategories() == 0 && cats.getName().equals("Cats");
    int pets = all.getCategory1("Pets").getID();
    own.addRecordCategory(pets);
    assert own.getCategory(0).equals(cats);
    own.removeCategoryByID(pets);
    assert own.countCategories() == 0;
    Check.fails(8009, () -> own.getCategoryByID(cats.getID()));
    Check.fails(45232, () -> all.addRecordCategory(cats.getID()));
  }

  /** A category becomes another name for the one that the target stands for, where its records are found then. */
  private static void testMerging(CatalogCollection collection, Categories all, Category alias) {
    Category cats = alias.getOriginalCategory();
    for (Category target : new Category[] {cats, alias}) {
      Category kittens = all.newCategory1("Kittens");
      Record record = collection.getRecords().newRecord();
      record.getCategories().addCategory(kittens);
      record.save();
      kittens.setOriginalCategory(target);
      assert kittens.getOriginalCategory().equals(cats);
      for (Category category : new Category[] {cats, alias, kittens}) {
        assert collection.findMatchingRecords(new int[] {category.getID()}, 0) == 1 : category.getName();
      }
      Check.fails(221, () -> cats.setOriginalCategory(kittens));
      Check.fails(221, () -> cats.setOriginalCategory(cats));
      record.deleteRecord();
      all.removeCategoryByID(kittens.getID());
    }
    collection.findAll();
  }

  private static void testFiles(PictaraSession session, Path folder, CatalogCollection collection, Categories all)
      throws Exception {
    Path plain = folder.resolve("plain.txt");
    Path utf8 = folder.resolve("utf8.txt");
    all.exportCategories(plain.toString(), false);
    all.exportCategories(utf8.toString(), true);
    assert !Files.readString(plain).contains("%UTF-8") && Files.readString(utf8).contains("%UTF-8");
    Check.fails(253, () -> collection.getCategoryTree().exportCategories(plain.toString(), true));

    CatalogCollection other = session.newCatalogCollection(folder.resolve("Other.kfe").toString());
    other.importCategories(utf8.toString());
    assert other.getCategories().getCategory1("Cats").getParentCategory().getName().equals("Animals");
    other.close();
  }
}
