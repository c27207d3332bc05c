import com.orvid.pictara.Asset;
import com.orvid.pictara.AssetEnumeration;
import com.orvid.pictara.AssetReference;
import com.orvid.pictara.InputDataStream;
import com.orvid.pictara.OutputDataStream;
import com.orvid.pictara.Pictara;
import com.orvid.pictara.PictaraSession;
import java.io.ByteArrayInputStream;
import java.io.IOException;
import java.io.InputStream;
import java.io.RandomAccessFile;
import java.nio.file.Files;
import java.nio.file.Path;
import java.util.Arrays;
import java.util.Date;
import java.util.Random;

/** Assets and their data in both directions, and where they are found again. */
final class AssetTest {
  private static final PictaraSession session = start();

  private static PictaraSession start() {
    Pictara.start();
    return new PictaraSession();
  }

  public static void main(String[] arguments) throws Exception {
    Path folder = Files.createTempDirectory("assets");
    testSubAssets(folder);
    testStreams(folder);
    testReferences(folder.resolve("200000"));
    Check.fails(1003, () -> new Asset(null, folder.toString(), null));
    Check.fails(5, () -> new Asset(session, null, null));
  }

  /** A stream that knows nothing of its length, and gives its data in small pieces. */
  private static InputStream secretive(byte[] data) {
    return new ByteArrayInputStream(data) {
      @Override
      public int available() {
        return 0;
      }

      @Override
      public int read(byte[] buffer) {
        return read(buffer, 0, Math.min(buffer.length, 5000));
      }
    };
  }

  private static void testSubAssets(Path folder) throws IOException {
    Asset container = new Asset(session, folder.toString(), null);
    for (int size : new int[] {0, 200_000, 3_000_000}) {
      byte[] data = new byte[size];
      new Random(1).nextBytes(data);
      Path file = folder.resolve(Integer.toString(size));
      Asset made = container.createSubAsset(
          Integer.toString(size), null, null, null, new Date(1500), new Date(1500), secretive(data), null);
      assert made.getAsFilePath().equals(file.toString()) && Arrays.equals(Files.readAllBytes(file), data);
      assert made.getModificationDate().getTime() == 2000;
    }
    InputStream broken =
        new InputStream() {
          @Override
          public int read() throws IOException {
            throw new IOException("broken");
          }
        };
    Check.fails(51003, () -> container.createSubAsset("broken", null, null, null, null, null, broken, null));
    assert !Files.exists(folder.resolve("broken"));

    Asset found = container.getSubAsset("200000");
    AssetEnumeration all = container.getSubAssets();
    Asset listed = all.nextAsset1();
    while (!listed.equals(found)) listed = all.nextAsset1();
    assert listed.hashCode() == found.hashCode() && listed.getParent().getClass() == AssetEnumeration.class;
    while (all.hasMoreAssets()) all.nextAsset1();
    Check.fails(503, all::nextAsset1);
    assert found.getContainer().equals(container) && found.getVersionNumbers() == null;
    assert found.getCheckinDate() == null && found.getCheckinThumbnail1() == null && found.useVersion(1) == 0;
    Check.fails(28, found::getSubAssets);
    found.close();
    Check.fails(2008, found::getAsFilePath);
    found.finalizeNative();
    Check.fails(8000, found::getAsFilePath);
  }

  private static void testStreams(Path folder) throws IOException {
    Path file = folder.resolve("data");
    Files.write(file, new byte[] {1, 2, 3, 4, 5, 6, 7, -8});
    Asset asset = new Asset(session, file.toString(), null);
    InputDataStream input = asset.openInputDataStream();
    byte[] buffer = new byte[6];
    assert input.read() == 1 && input.skip(-5) == 0 && input.available() == 7;
    assert input.read2(buffer, 2, 4) == 4 && Arrays.equals(buffer, new byte[] {0, 0, 2, 3, 4, 5});
    assert input.read2(buffer, 6, 0) == 0 && input.skip(2) == 2 && input.read() == 0xF8;
    assert input.read() == -1 && input.read2(buffer, 0, 6) == -1 && input.skip(9) == 0;
    for (int[] slice : new int[][] {{-1, 2}, {0, 7}, {7, 0}, {2, -1}, {Integer.MAX_VALUE, 1}}) {
      Check.fails(1003, () -> input.read2(buffer, slice[0], slice[1]));
    }
    input.movePos(-2);
    assert input.getPos() == 6;
    input.close();
    Check.fails(2006, input::read);

    Path large = folder.resolve("large");
    try (RandomAccessFile sparse = new RandomAccessFile(large.toFile(), "rw")) {
      sparse.setLength(3L << 30);
    }
    InputDataStream rest = new Asset(session, large.toString(), null).openInputDataStream();
    assert rest.getSize() == 3L << 30 && rest.available() == Integer.MAX_VALUE;
    Files.delete(large);

    OutputDataStream output = asset.openOutputDataStream();
    output.write(0x1FF);
    output.write2(new byte[] {7, 8, 9}, 1, 2);
    output.write2(buffer, 0, 0);
    Check.fails(1003, () -> output.write2(buffer, 1, 6));
    output.close();
    assert Arrays.equals(Files.readAllBytes(file), new byte[] {-1, 8, 9, 4, 5, 6, 7, -8});
  }

  private static void testReferences(Path file) {
    AssetReference reference = new AssetReference(session, new Asset(session, file.toString(), null), null);
    String xml = reference.getAsXML();
    assert xml.contains("encoding=\"UTF-8\"") && reference.getData().length > 0;
    AssetReference again = new AssetReference(session, xml, null);
    assert again.equals(reference) && again.hashCode() == reference.hashCode();
    assert again.getAsset(false, null).getAsFilePath().equals(file.toString());
    assert again.countParts() == 1 && again.getPart(0).getDisplayString().equals(file.toString());
    assert again.getPartByAssetStorageUID(again.getPart(0).getAssetStorageUID()).getLevel() == 0;
    Check.fails(219, () -> again.getPart(1));
    again.getPart(0).setBinaryData(null);
    Check.fails(1003, () -> again.getPart(0).setBinaryData(new byte[] {1, 2, 3}));
    Check.fails(1003, () -> new AssetReference(session, xml.substring(0, 200), null));
    Check.fails(1003, () -> new Asset(session, xml.substring(0, 200), null));
  }
}
