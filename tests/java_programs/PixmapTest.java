import com.orvid.pictara.Asset;
import com.orvid.pictara.InputDataStream;
import com.orvid.pictara.OutputDataStream;
import com.orvid.pictara.Pack;
import com.orvid.pictara.Pictara;
import com.orvid.pictara.PictaraSession;
import com.orvid.pictara.Pixmap;
import com.orvid.pictara.utils.JPack;
import java.awt.image.BufferedImage;
import java.io.ByteArrayInputStream;
import java.io.IOException;
import java.nio.file.Files;
import java.nio.file.Path;
import javax.imageio.ImageIO;

/** Pictures as packs and as JPEG, and turned. */
final class PixmapTest {
  private static final int WIDTH = 0x54576964;
  private static final int HEIGHT = 0x54486569;
  private static final int DEPTH = 0x54427070;
  private static final int COLOR = 0x54436F6C;
  private static final int DATA = 0x54446174;
  private static final int BYTES = 0x42797465;

  private static final int BAD_ARGUMENT = 1003;
  private static final int NOT_SET_UP = 13;

  public static void main(String[] arguments) throws Exception {
    Pictara.start();
    PictaraSession session = new PictaraSession();
    Path folder = Files.createTempDirectory("pixmaps");
    Path picture = folder.resolve("wide.jpg");
    Pictures.make(picture, "-size", "400x100", "gradient:red-blue");
    Asset asset = new Asset(session, picture.toString(), null);

    testAsset(asset);
    testDefaultSet(session, folder.resolve("page.pdf"));
    testFiles(folder, Files.readAllBytes(picture));
    testRotation(folder, session, picture);
    Pictara.stop();
  }

  private static void testAsset(Asset asset) throws Exception {
    Pack small = Pixmap.createFromAsset1(asset, null, 100, 0);
    assert small.getInt(WIDTH) == 100 && small.getInt(HEIGHT) == 25;
    assert small.getItemData(DATA, BYTES).length == 100 * 25 * small.getInt(DEPTH) / 8;
    Pack turned = Pixmap.createFromAsset1(asset, "", 0, 5);
    assert turned.getInt(WIDTH) == 100 && turned.getInt(HEIGHT) == 400;
    checkSize(Pixmap.getAsJPEG(turned, 200, 0, 5), 50, 200);
    JPack info = Pixmap.readJPEGInfoFromAsset1(asset);
    Pack header = new Pack(info.getData());
    assert header.getInt(WIDTH) == 400 && header.getInt(HEIGHT) == 100 && header.getInt(DEPTH) == 24;
  }

  /** Only a set has the pages of PDF files drawn. */
  private static void testDefaultSet(PictaraSession session, Path file) throws IOException {
    Files.writeString(
        file,
        "%PDF-1.4\n1 0 obj <</Type/Catalog/Pages 2 0 R>> endobj\n2 0 obj <</Type/Pages/Kids[3 0 R]/Count 1>> endobj\n"
            + "3 0 obj <</Type/Page/Parent 2 0 R/MediaBox[0 0 400 200]>> endobj\ntrailer <</Root 1 0 R>>\n");
    Pack page = Pixmap.createFromAsset1(new Asset(session, file.toString(), null), null, 0, 0);
    assert page.getInt(WIDTH) == 400 && page.getInt(HEIGHT) == 200;
  }

  private static void testFiles(Path folder, byte[] jpeg) throws Exception {
    Pack pack = new Pack((byte[]) null);
    pack.initializeAsRecord();
    Pixmap.createPixmapPackFromJPEG(pack, jpeg);
    checkSize(Pixmap.getAsJPEG(pack, 1000, 0, 10), 400, 100);
    checkSize(Pixmap.getAsJPEG(pack, 1, 1, 10), 1, 1);
    Path half = folder.resolve("half.jpg");
    Files.write(half, Pixmap.getAsJPEG(pack, 200, 0, 5));
    assert qualityOf(half) == 50;
    Check.fails(BAD_ARGUMENT, () -> Pixmap.getAsJPEG(pack, 0, 0, 5));
    Check.fails(BAD_ARGUMENT, () -> Pixmap.getAsJPEG(null, 1, 0, 5));

    String[][] kinds = {{"png8:", "8", "2"}, {"png24:", "24", "2"}, {"png:", "8", "1"}};
    for (String[] kind : kinds) {
      Path png = folder.resolve("kind.png");
      String colors = kind[2].equals("2") ? "gradient:red-blue" : "gradient:";
      Pictures.make(Path.of(kind[0] + png), "-size", "20x10", colors);
      Pixmap.createPixmapPackFromPNG(pack, Files.readAllBytes(png));
      assert pack.getInt(DEPTH) == Integer.parseInt(kind[1]) : kind[0];
      assert pack.getInt(COLOR) == Integer.parseInt(kind[2]) : kind[0];
      checkSize(Pixmap.getAsJPEG(pack, 20, 1, 10), 10, 20);
    }

    // What claims a size that its data cannot have.
    pack.putInt(WIDTH, 40_000);
    pack.putInt(HEIGHT, 40_000);
    Check.fails(NOT_SET_UP, () -> Pixmap.getAsJPEG(pack, 100, 0, 5));
    byte[] huge = jpeg.clone();
    for (int i = 0; i < huge.length - 9; ++i) {
      if (huge[i] == -1 && huge[i + 1] == (byte) 0xC0) huge[i + 5] = huge[i + 7] = (byte) 0xF0;
    }
    Pixmap.createPixmapPackFromJPEG(pack, huge);
    Check.fails(NOT_SET_UP, () -> Pixmap.getAsJPEG(pack, 100, 0, 5));
    for (byte[] damaged : new byte[][] {null, {}, {1, 2, 3}}) {
      Check.fails(BAD_ARGUMENT, () -> Pixmap.createPixmapPackFromJPEG(pack, damaged));
      Check.fails(BAD_ARGUMENT, () -> Pixmap.createPixmapPackFromPNG(pack, damaged));
    }
  }

  private static void testRotation(Path folder, PictaraSession session, Path picture) throws Exception {
    Path turned = folder.resolve("turned.jpg");
    Path expected = folder.resolve("expected.png");
    Pictures.make(expected, picture.toString(), "-rotate", "90");
    Files.createFile(turned);
    turn(session, picture, turned, 5, 11);
    assert qualityOf(turned) == 100;
    BufferedImage actual = ImageIO.read(turned.toFile());
    BufferedImage wanted = ImageIO.read(expected.toFile());
    assert actual.getWidth() == wanted.getWidth() && actual.getHeight() == wanted.getHeight();
    for (int y = 0; y < wanted.getHeight(); ++y) {
      for (int x = 0; x < wanted.getWidth(); ++x) checkColor(actual.getRGB(x, y), wanted.getRGB(x, y));
    }

    Path text = folder.resolve("text.txt");
    Files.writeString(text, "no picture");
    Check.fails(BAD_ARGUMENT, () -> turn(session, text, turned, 1, 5));
    Check.fails(BAD_ARGUMENT, () -> Pixmap.rotateJpeg(null, null, 1, 5));
  }

  private static void turn(PictaraSession session, Path source, Path target, int rotation, int quality) {
    InputDataStream input = new Asset(session, source.toString(), null).openInputDataStream();
    OutputDataStream output = new Asset(session, target.toString(), null).openOutputDataStream();
    try {
      Pixmap.rotateJpeg(input, output, rotation, quality);
    } finally {
      output.close();
    }
  }

  private static int qualityOf(Path jpeg) throws IOException {
    Process identify = new ProcessBuilder("identify", "-format", "%Q", jpeg.toString()).start();
    return Integer.parseInt(new String(identify.getInputStream().readAllBytes()));
  }

  private static void checkColor(int actual, int wanted) {
    for (int shift = 0; shift < 24; shift += 8) {
      int difference = Math.abs((actual >> shift & 0xFF) - (wanted >> shift & 0xFF));
      assert difference <= 6 : Integer.toHexString(actual) + " for " + Integer.toHexString(wanted);
    }
  }

  private static void checkSize(byte[] jpeg, int width, int height) throws Exception {
    BufferedImage image = ImageIO.read(new ByteArrayInputStream(jpeg));
    assert image.getWidth() == width && image.getHeight() == height : image;
  }
}
