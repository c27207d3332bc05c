import com.orvid.pictara.Asset;
import com.orvid.pictara.AssetEnumeration;
import com.orvid.pictara.CatalogCollection;
import com.orvid.pictara.GUID;
import com.orvid.pictara.MultiCatalogCollection;
import com.orvid.pictara.Pack;
import com.orvid.pictara.Pictara;
import com.orvid.pictara.PictaraSession;
import com.orvid.pictara.Record;
import com.orvid.pictara.prefs.PreferencesImpl;
import com.orvid.pictara.utils.JPack;
import java.awt.image.BufferedImage;
import java.nio.file.Files;
import java.nio.file.Path;
import java.util.ArrayList;
import java.util.List;
import javax.imageio.ImageIO;

/** Pictures are converted, one by one and in an asset action that shrinks them and stores them in a folder. */
final class ActionsTest {
  private static final GUID PIXEL_CONVERTER = new GUID("{6244BF10-976D-11D3-9F4F-0080AD783050}");
  private static final String FOLDER_STORE = "{E187FB27-635D-46FE-B601-510C7226ABDB}";
  private static final String HALF = "Format=PNG Scale=50%";

  private static final int ASSET_ACTIONS = key("AASt");

  public static void main(String[] arguments) throws Exception {
    Pictara.start();
    PictaraSession session = new PictaraSession();
    Path pictures = Pictures.folder("a.png", "b.jpg");
    CatalogCollection catalog =
        session.newCatalogCollection(Files.createTempDirectory("catalogs").resolve("Actions.kcf").toString());
    catalog.catalogAsset1(new Asset(session, pictures.toString(), null), null, null, 0);
    testConversion(session, pictures, catalog.getRecords().getRecordByID(1));
    testAction(session, pictures, catalog);
    Pictara.stop();
  }

  private static int key(String text) {
    return text.charAt(0) << 24 | text.charAt(1) << 16 | text.charAt(2) << 8 | text.charAt(3);
  }

  private static void testConversion(PictaraSession session, Path pictures, Record record) throws Exception {
    Path folder = Files.createTempDirectory("converted");
    Asset target = new Asset(session, folder.toString(), null);
    Asset source = new Asset(session, pictures.resolve("a.png").toString(), null);
    assert source.convert(target, "Format=BMP", PIXEL_CONVERTER).getAsFilePath().equals(folder + "/a.bmp");
    checkSize(folder.resolve("a.bmp"), 40, 10);
    assert record.convertAsset(target, HALF, PIXEL_CONVERTER).getAsFilePath().equals(folder + "/a.png");
    checkSize(folder.resolve("a.png"), 20, 5);

    Check.fails(1003, () -> source.convert(null, HALF, PIXEL_CONVERTER));
    Check.fails(101, () -> source.convert(target, "Format=none", PIXEL_CONVERTER));
    Check.fails(101, () -> record.convertAsset(target, "Format=none", PIXEL_CONVERTER));
    Check.fails(265, () -> source.convert(target, HALF, new GUID()));
    assert list(folder).equals(List.of("a.bmp", "a.png")) : list(folder);
  }

  private static void testAction(PictaraSession session, Path pictures, CatalogCollection catalog) throws Exception {
    Path folder = Files.createTempDirectory("results");
    PreferencesImpl.createNamedSet(session, ASSET_ACTIONS, "Shrink", false, new JPack(shrinkInto(folder).getData(0)));
    Record record = catalog.getRecords().getRecordByID(1);
    assert names(record.doActionNative("Shrink", null)).equals(List.of("a.png"));
    checkSize(folder.resolve("a.png"), 20, 5);

    MultiCatalogCollection all = session.newMultiCatalogCollection();
    all.addCatalogCollection(catalog);
    all.findAll();
    Path other = Files.createTempDirectory("others");
    Asset chosen = new Asset(session, other.toString(), null);
    assert names(all.doActionNative("Shrink", chosen)).equals(List.of("a.png", "b.png"));
    checkSize(other.resolve("b.png"), 20, 5);
    assert list(folder).equals(List.of("a.png")) : list(folder);

    Check.fails(33087, () -> record.doActionNative("Enlarge", null));
    Files.delete(pictures.resolve("a.png"));
    Check.fails(2008, () -> record.doActionNative("Shrink", null));
    Check.fails(2008, () -> record.update(true, null));
    Check.fails(2008, () -> all.doActionNative("Shrink", null));
  }

  /** An action of two steps. */
  private static Pack shrinkInto(Path folder) {
    Pack parameters = record();
    parameters.putString(key("Parm"), HALF);
    Pack place = record();
    place.putString(key("Path"), folder.toString());
    Pack destination = record();
    destination.putPackage(key("WPrm"), place);
    Pack action = record();
    action.putPackage(key("AAPr"), step(PIXEL_CONVERTER.toString(), parameters));
    action.putPackage(key("AASa"), step(FOLDER_STORE, destination));
    return action;
  }

  private static Pack step(String module, Pack configuration) {
    Pack step = record();
    step.putInt(key("Pos "), 0);
    step.putString(key("UID "), module);
    step.putPackage(key("Conf"), configuration);
    Pack steps = new Pack((byte[]) null);
    steps.initializeAsList();
    steps.putPackageAt(step, -1);
    return steps;
  }

  private static Pack record() {
    Pack pack = new Pack((byte[]) null);
    pack.initializeAsRecord();
    return pack;
  }

  private static List<String> names(AssetEnumeration assets) {
    List<String> names = new ArrayList<>();
    while (assets.hasMoreAssets()) names.add(assets.nextAsset1().getNameInContainer());
    return names;
  }

  private static List<String> list(Path folder) throws Exception {
    try (var files = Files.list(folder)) {
      return files.map(file -> file.getFileName().toString()).sorted().toList();
    }
  }

  private static void checkSize(Path picture, int width, int height) throws Exception {
    BufferedImage image = ImageIO.read(picture.toFile());
    assert image.getWidth() == width && image.getHeight() == height : image;
  }
}
