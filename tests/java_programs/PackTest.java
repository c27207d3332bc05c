import com.orvid.pictara.GUID;
import com.orvid.pictara.Pack;
import com.orvid.pictara.Pictara;
import java.util.Arrays;
import java.util.concurrent.atomic.AtomicInteger;

/** Packs of every kind of item, by key and by position, in both byte orders and as XML. */
final class PackTest {
  private static final int KEY = 0x4B657920;
  private static final int LONG = 0x4C6F6E67;

  public static void main(String[] arguments) throws Exception {
    Pictara.start();
    testRecord();
    testList();
    testImages();
    testPeers();
    testThreads();
    Pictara.stop();
  }

  private static void testRecord() {
    Pack pack = new Pack((byte[]) null);
    assert pack.getDataSize() == 0 && pack.getData(0) == null;
    Check.fails(0, pack::getType);
    Check.fails(0, pack::countItems);
    Check.fails(0, () -> pack.hasItem(KEY));
    pack.initializeAsRecord();
    assert pack.getDataSize() == 8 && pack.getSize() == 4;

    GUID id = new GUID("{AF4B2E0C-5F6A-11D2-8F20-0000C0E166DC}");
    String text = "line\n\uD83D\uDE00" + "x".repeat(300);
    pack.putBoolean(KEY, true);
    pack.putByte(KEY + 1, (byte) -1);
    pack.putShort(KEY + 2, (short) -2);
    pack.putInt(KEY + 3, -3);
    pack.putLong(KEY + 4, Long.MIN_VALUE);
    pack.putDouble(KEY + 5, 0.1);
    pack.putGUID(KEY + 6, id);
    pack.putString(KEY + 7, text);
    pack.putIntArray(KEY + 8, new int[] {1, 2, 3});
    pack.putItemData(KEY + 9, LONG, new byte[] {7, 0, 0, 0});
    pack.putPackage(KEY + 10, pack);

    byte[] bigEndian = pack.getData(0);
    for (Pack copy : new Pack[] {pack, new Pack(bigEndian), new Pack(pack.getData(1)), new Pack(pack.toString())}) {
      assert copy.countItems() == 11 && copy.getIndKey(10) == KEY + 10 && copy.getIndKey(11) == 0;
      assert copy.getBoolean(KEY) && copy.getByte(KEY + 1) == -1 && copy.getShort(KEY + 2) == -2;
      assert copy.getInt(KEY + 3) == -3 && copy.getLong(KEY + 4) == Long.MIN_VALUE && copy.getDouble(KEY + 5) == 0.1;
      assert copy.getGUID(KEY + 6).equals(id) && copy.getString(KEY + 7).equals(text);
      assert Arrays.equals(copy.getIntArray(KEY + 8), new int[] {1, 2, 3}) && copy.getInt(KEY + 8) == 1;
      assert copy.getPackage(KEY + 10).countItems() == 10;
    }
    assert Arrays.equals(pack.getItemData(KEY + 9, LONG), new byte[] {7, 0, 0, 0});
    assert pack.getItemData(KEY + 9, LONG + 1) == null;

    pack.putString(KEY + 3, "ab");
    assert pack.countItems() == 11 && pack.getItemSize(KEY + 3) == 4;
    Check.fails(0, () -> pack.getInt(KEY + 3));
    Check.fails(0, () -> pack.getInt(1));
    Check.fails(0, () -> pack.putIntAt(1, -1));
    Check.fails(51012, () -> pack.putGUID(KEY, null));
    Check.fails(1003, () -> pack.putPackage(KEY, null));
    pack.deleteItem(1);
    pack.deleteItem(KEY);
    assert pack.countItems() == 10 && !pack.hasItem(KEY);
  }

  private static void testList() {
    Pack list = new Pack((byte[]) null);
    list.initializeAsList();
    list.putIntAt(5, -1);
    list.putIntAt(7, 0);
    list.putStringAt("end", 2);
    assert list.getIntAt(0) == 7 && list.getIntAt(1) == 5 && list.getStringAt(2).equals("end");
    assert list.getItemTypeAt(0) == LONG && list.getItemSizeAt(0) == 4;
    Check.fails(0, () -> list.putIntAt(1, 4));
    Check.fails(0, () -> list.deleteItemAt(3));
    list.deleteItemAt(0);
    assert list.countItems() == 2 && list.getIntAt(0) == 5;

    // Reading them in order must not walk the list for each.
    int count = 100_000;
    list.initializeAsList();
    for (int i = 0; i < count; ++i) list.putIntAt(i, -1);
    for (int i = 0; i < count; ++i) assert list.getIntAt(i) == i;
  }

  private static void testImages() {
    Pack list = new Pack((byte[]) null);
    list.initializeAsList();
    list.putIntAt(1, -1);
    byte[] image = {'l', 'i', 's', 't', 0, 0, 0, 1, 0, 0, 0, 4, 'L', 'o', 'n', 'g', 0, 0, 0, 1};
    assert Arrays.equals(list.getData(0), image) && list.getSize() == 16;
    assert Arrays.equals(new Pack(image).getData(2), list.getData(1));
    Check.fails(28, () -> new Pack(new byte[] {'n', 'o', 'n', 'e', 0}));
    Check.fails(1003, () -> list.getData(3));
  }

  private static void testPeers() {
    Pack pack = new Pack((byte[]) null);
    Pack second = new Pack((byte[]) null);
    pack.finalizeNative();
    Check.fails(8000, pack::finalizeNative);
    Check.fails(8000, pack::getDataSize);
    second.initializeAsRecord();
    pack.initializeAsRecord();
    assert pack.getDataSize() == 8;
  }

  private static void testThreads() throws Exception {
    Pack shared = new Pack((byte[]) null);
    shared.initializeAsRecord();
    AtomicInteger keys = new AtomicInteger();
    Check.inThreads(() -> {
      int key = keys.incrementAndGet();
      for (int length = 0; length < 5_000; ++length) {
        shared.putString(key, "x".repeat(length % 99));
        assert shared.getString(key).length() == length % 99;
      }
    });
    assert shared.countItems() == keys.get();
  }
}
