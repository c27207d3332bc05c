import com.orvid.pictara.CatalogCollection;
import com.orvid.pictara.Field;
import com.orvid.pictara.FieldDefinition;
import com.orvid.pictara.FieldDefinitions;
import com.orvid.pictara.FieldList;
import com.orvid.pictara.Fields;
import com.orvid.pictara.GUID;
import com.orvid.pictara.Layout;
import com.orvid.pictara.Pictara;
import com.orvid.pictara.PictaraException;
import com.orvid.pictara.PictaraSession;
import com.orvid.pictara.Record;
import com.orvid.pictara.Records;
import com.orvid.pictara.StringEnumList;
import java.math.BigInteger;
import java.nio.charset.StandardCharsets;
import java.nio.file.Files;
import java.nio.file.Path;
import java.util.Arrays;
import java.util.Date;
import java.util.List;

/** A layout gets a field of every type, and a record a value in each. */
final class FieldsTest {
  private static final int TEXT = 0;
  private static final int BOOLEAN = 1;
  private static final int INTEGER = 2;
  private static final int REAL = 3;
  private static final int DATE = 4;
  private static final int DATA = 5;
  private static final int PICTURE = 6;
  private static final int STRINGS = 7;
  private static final int LONG = 9;
  private static final int TYPES = 10;

  private static final int INDEXED = 1;
  private static final int BAD_ARGUMENT = 1003;
  private static final int ENGLISH = 1;
  private static final int GERMAN = 2;

  private static final GUID[] ids = new GUID[TYPES];

  public static void main(String[] arguments) throws Exception {
    Pictara.start();
    PictaraSession session = new PictaraSession();
    Path folder = Pictures.folder("picture.png");
    Path file = folder.resolve("Fields.kfe");
    CatalogCollection collection = session.newCatalogCollection(file.toString());
    StringEnumList colors = addFields(collection.getCatalog1().getRecordLayout1());

    Records records = collection.getRecords();
    testValues(records.newRecord(), records, Files.readAllBytes(folder.resolve("picture.png")));
    Record record = records.newRecord();
    testConversions(record.getFields1());
    testStringList(record, records, colors);
    testThreads(collection.getCatalog1().getRecordLayout1());

    Field gone = record.getFields1().getFieldByID1(ids[TEXT]);
    record.deleteRecord();
    Check.fails(8008, gone::getValue);
    Pictara.stop();
    testStoredValues(file);
  }

  private static StringEnumList addFields(Layout layout) {
    FieldDefinitions definitions = layout.getFieldDefinitions1();
    StringEnumList colors = layout.createStringEnumList("Colours");
    int present = definitions.countFieldDefinitions();
    for (int type = 0; type < TYPES; ++type) {
      ids[type] = layout.createNewFieldUID();
      if (type == STRINGS) {
        definitions.addFieldDefinition1(ids[type], type, "Field " + type, colors);
        definitions.getFieldDefinitionByID1(ids[type]).setIndexKind(INDEXED);
      } else {
        definitions.addFieldDefinition(ids[type], type, "Field " + type);
      }
    }
    assert definitions.countFieldDefinitions() == present + TYPES;
    FieldDefinition text = definitions.getFieldDefinition1("Field 0");
    assert text.getUID().equals(ids[TEXT]) && text.getType() == TEXT;
    assert text.equals(definitions.getFieldDefinitionByID(text.getShortID()));
    text.setName(GERMAN, "Feld");
    text.setName(0x100 + ENGLISH, "Field");
    assert text.getName(GERMAN).equals("Feld") && text.getName(ENGLISH).equals("Field");
    assert text.getParent().equals(definitions) && definitions.getParent().equals(layout);
    text.setInitialValue("new");
    text.setUseInitialValue(true);
    assert text.getUseInitialValue() && text.getInitialValue().equals("new") && !text.isMandatoryField1();
    Check.fails(BAD_ARGUMENT, () -> text.getLinkedFieldList().getFieldListEntry(0));

    definitions.addFieldDefinition(layout.createNewFieldUID(), INTEGER, "Unused");
    definitions.removeFieldDefinition1("Unused");
    Check.fails(33087, () -> definitions.getFieldDefinition1("Unused"));
    Check.fails(BAD_ARGUMENT, () -> definitions.addFieldDefinition1(ids[TEXT], STRINGS, "Two", null));
    return colors;
  }

  private static void testValues(Record record, Records records, byte[] picture) throws Exception {
    String text = "line\n\uD83D\uDE00\n" + "x".repeat(300);
    byte[] data = {0, -1, 2};
    Object[] values = {text, true, -5, 0.1, new Date(1_500), data, picture, null, data, Long.MIN_VALUE};
    Fields fields = record.getFields1();
    for (int type = 0; type < TYPES; ++type) fields.getFieldByID1(ids[type]).setValue(values[type]);
    fields.getField1("Record Name").setValue("Kept");
    record.save();

    values[DATE] = new Date(2_000);
    Fields stored = records.getRecordByID(record.getID()).getFields1();
    assert stored.equals(fields) && stored.hashCode() == fields.hashCode() && stored.getParent().equals(record);
    for (int type = 0; type < TYPES; ++type) {
      Field field = stored.getFieldByID1(ids[type]);
      Object value = type == STRINGS || field.getHasValue() ? field.getValue() : null;
      assert Arrays.deepEquals(new Object[] {value}, new Object[] {values[type]}) : type + ": " + value;
      assert field.getFieldUID().equals(ids[type]) && field.getFieldDefinition1().getType() == type;
      assert field.getParent().equals(stored) && field != stored.getFieldByID1(ids[type]);
    }
  }

  /** Another program finds the same values. */
  private static void testStoredValues(Path catalog) throws Exception {
    Process driver = new ProcessBuilder(System.getProperty("catalog-driver"), "fields", catalog.toString(), "Kept").start();
    List<String> lines = driver.inputReader(StandardCharsets.UTF_8).lines().toList();
    assert lines.contains("Field\tline\\n\uD83D\uDE00\\n" + "x".repeat(300)) : lines;
    assert lines.containsAll(List.of("Field 2\t-5", "Field 5\t3 bytes")) : lines;
  }

  private static void testConversions(Fields fields) {
    Field text = fields.getField1("Field");
    text.setValue(42);
    assert text.getValue().equals("42");
    Check.fails(51003, () -> text.setValue(new Object() {
      @Override
      public String toString() {
        throw new IllegalStateException("no text");
      }
    }));
    for (Object array : new Object[] {new String[] {"a", "b"}, new int[] {1}, new char[] {'a'}}) {
      Check.fails(BAD_ARGUMENT, () -> text.setValue(array));
    }
    assert text.getValue().equals("42");
    text.setValue("a\r\nb\n\nc\r\r\n");
    assert text.getValue().equals("a\nb\n\nc\n\n");
    text.setValue(List.of("a", "b"));
    assert text.getValue().equals("[a, b]");
    testNumbers(fields);
    Field number = fields.getFieldByID1(ids[INTEGER]);
    number.setValue(5L);
    for (int type : new int[] {BOOLEAN, INTEGER, REAL, DATE, DATA, PICTURE, LONG}) {
      Check.fails(BAD_ARGUMENT, () -> fields.getFieldByID1(ids[type]).setValue("text"));
    }
    assert number.getValue().equals(5);
    for (GUID id : ids) {
      fields.getFieldByID1(id).setValue(null);
      assert !fields.getFieldByID1(id).getHasValue();
    }
    Check.fails(51012, () -> fields.getFieldByID1(null));
    Check.fails(21, () -> fields.getField(fields.countFields()));
  }

  private static void testNumbers(Fields fields) {
    Field integer = fields.getFieldByID1(ids[INTEGER]);
    Field large = fields.getFieldByID1(ids[LONG]);
    integer.setValue(3.7);
    assert integer.getValue().equals(3);
    BigInteger tooLarge = BigInteger.ONE.shiftLeft(63);
    for (Object number : new Object[] {5_000_000_000L, 1L << 31, 2147483648.0, -1e20, Double.NaN, tooLarge}) {
      Check.fails(BAD_ARGUMENT, () -> integer.setValue(number));
    }
    for (Object number : new Object[] {1e30, Double.NEGATIVE_INFINITY, tooLarge}) {
      Check.fails(BAD_ARGUMENT, () -> large.setValue(number));
    }
    assert integer.getValue().equals(3);
    for (int limit : new int[] {Integer.MIN_VALUE, Integer.MAX_VALUE}) {
      integer.setValue((long) limit);
      assert integer.getValue().equals(limit);
    }
    for (long limit : new long[] {Long.MIN_VALUE, Long.MAX_VALUE, (1L << 53) + 1}) {
      large.setValue(BigInteger.valueOf(limit));
      assert large.getValue().equals(limit);
    }
  }

  private static void testThreads(Layout layout) throws InterruptedException {
    for (int round = 0; round < 20; ++round) {
      FieldList fields = layout.getAvailableFields();
      Check.inThreads(() -> {
        for (int i = 0; i < 9; ++i) assert !fields.getFieldListEntry(i).getName1(ENGLISH).isEmpty();
      });
    }
    StringEnumList colors = layout.getFieldDefinitions1().getFieldDefinitionByID1(ids[STRINGS]).getStringEnumList();
    Check.inThreads(() -> {
      for (int language = 0; language < 99; ++language) {
        colors.getString(0, language);
        if (language % 9 == 0) colors.addString1("Grey " + language);
      }
    });
  }

  private static void testStringList(Record record, Records records, StringEnumList colors) {
    int blue = colors.addString1("Blue");
    int red = colors.addString("Red", 0);
    assert colors.countStrings() == 2 && colors.getString(0, ENGLISH).getID() == red;
    colors.getStringByID(red, GERMAN).setString("Rot");
    assert colors.getStringByID(red, ENGLISH).getString().equals("Red");

    Field field = record.getFields1().getFieldByID1(ids[STRINGS]);
    assert field.getValue() == null;
    field.setValue("Rot");
    assert field.getValue().equals(red);
    for (Object unknown : List.of("red", new String[] {"Blue", "Green"}, new Object())) {
      Check.fails(BAD_ARGUMENT, () -> field.setValue(unknown));
    }
    assert field.getValue().equals(red);
    field.setValue(new String[] {"Red", "Blue"});
    assert Arrays.equals((int[]) field.getValue(), new int[] {red, blue});
    field.setValue(new int[] {5, 9});
    assert Arrays.equals((int[]) field.getValue(), new int[] {5, 9});
    field.setValue(red);
    record.save();
    int count = colors.countStrings();
    for (int unknown : new int[] {999, red}) {
      assert refuses(() -> colors.removeStringByID(red, unknown)) && refuses(() -> colors.removeString(0, unknown));
    }
    assert colors.countStrings() == count && valueOf(record, records).equals(red);
    colors.removeStringByID(red, blue);
    assert valueOf(record, records).equals(blue);
    colors.removeStringByID(blue, 0);
    int green = colors.addString1("Green");
    assert colors.countStrings() == count - 1;
    colors.getStringByID(green, ENGLISH).setString("Lime");
    int otherGreen = colors.addString1("Green");
    field.setValue("Green");
    assert otherGreen != green && field.getValue().equals(otherGreen);
  }

  private static Object valueOf(Record record, Records records) {
    return records.getRecordByID(record.getID()).getFields1().getFieldByID1(ids[STRINGS]).getValue();
  }

  private static boolean refuses(Runnable call) {
    try {
      call.run();
      return false;
    } catch (PictaraException refusal) {
      return true;
    }
  }
}
