import com.orvid.pictara.Asset;
import com.orvid.pictara.FieldList;
import com.orvid.pictara.FieldListEntry;
import com.orvid.pictara.GUID;
import com.orvid.pictara.MultiCatalogCollection;
import com.orvid.pictara.Pack;
import com.orvid.pictara.Pictara;
import com.orvid.pictara.PictaraSession;
import com.orvid.pictara.modules.DBEngineModule;
import com.orvid.pictara.modules.ModuleRegistry;
import com.orvid.pictara.modules.NativeModule;
import com.orvid.pictara.modules.NativeModules;
import com.orvid.pictara.utils.JPack;
import com.orvid.pictara.utils.LanguageManager;
import com.orvid.pictara.utils.PlatformUtils;
import java.nio.file.Path;
import java.util.Arrays;
import java.util.Comparator;

/** The plug-ins, and what a program asks of the desktop, without a user interface. */
final class ModulesTest {
  private static final int STORE = 1;
  private static final int FILTER = 8;
  private static final GUID FILES = new GUID("{A5298D50-4643-11D2-8F00-0000C0E166DC}");

  public static void main(String[] arguments) throws Exception {
    Pictara.start();
    PictaraSession session = new PictaraSession();
    testModules(session);
    testFields(ModuleRegistry.getAvailableRecordFields(session));
    testFormats(session);
    testDesktop(session);
    Pictara.stop();
  }

  private static void testModules(PictaraSession session) throws Exception {
    Path folder = Pictures.folder("a.png");
    Asset file = new Asset(session, folder.resolve("a.png").toString(), null);
    NativeModules modules = ModuleRegistry.getNativeModules(session);
    int stores = 0;
    int filters = 0;
    for (int i = 0; i < modules.countNativeModules(); ++i) {
      NativeModule module = modules.getNativeModule(i);
      assert modules.getNativeModuleByID(module.getGUID()).getName(0x101).equals(module.getName(1));
      assert !module.supportsType(3) && !module.hasPreferencesDialog() && !module.canBrowseForAsset(false, false);
      if (module.supportsType(FILTER)) ++filters;
      if (module.supportsType(STORE)) ++stores;
    }
    assert stores > 0 && filters > 10;
    Check.fails(32918, () -> modules.getNativeModule(-1));

    NativeModule files = modules.getNativeModuleByID(FILES);
    byte[] reference = files.createAssetReferenceData(file);
    assert files.resolveAssetReferenceData(reference, false, null).getAsFilePath().equals(file.getAsFilePath());
    Check.fails(1003, () -> files.resolveAssetReferenceData(new byte[] {1, 2, 3}, false, null));
    Check.fails(28, () -> modules.getNativeModule(0).createAssetReferenceData(file));

    NativeModule store = modules.getNativeModule(0);
    Pack settings = new Pack((byte[]) null);
    settings.initializeAsRecord();
    store.showAboutDialog();
    assert store.showPreferencesDialog(settings) == null && store.showFormatPreferencesDialog(settings, 0) == null;
    assert store.showParametersDialog(new JPack(settings.getData(0))) == null;
    assert store.browseForAsset(false, false, "Choose") == null;
  }

  private static void testFields(FieldList fields) {
    assert fields.countFieldListEntries() > 20;
    FieldListEntry entry = fields.getFieldListEntry(0);
    assert !entry.getModuleName().isEmpty() && entry.getName1(1).equals(entry.getFieldName());
    assert !entry.readAllWhenAdding() || entry.linkWhenAdding();
    Check.fails(32922, () -> fields.removeFieldListEntry(0));
  }

  private static void testFormats(PictaraSession session) {
    Pack formats = new Pack((byte[]) null);
    Pack settings = new Pack((byte[]) null);
    settings.initializeAsList();
    ModuleRegistry.getAvailableAssetFormats(session, formats, settings);
    int available = formats.countItems();
    assert available > 20;
    formats.initializeAsList();
    ModuleRegistry.updateAssetFormatsList(session, formats, true, settings);
    assert formats.countItems() >= available;
  }

  private static void testDesktop(PictaraSession session) throws Exception {
    String[] fonts = PlatformUtils.getFontFamilyNames();
    String[] sorted = fonts.clone();
    Arrays.sort(sorted, Comparator.comparing(String::toUpperCase));
    assert fonts.length > 0 && Arrays.equals(fonts, sorted) : Arrays.toString(fonts);
    assert !PlatformUtils.getDefaultSystemFontName().isEmpty() && PlatformUtils.getDefaultSystemFontSize() > 0;
    assert PlatformUtils.getVerticalScreenResolution() >= 72 && PlatformUtils.supportsColorMatching();
    assert PlatformUtils.getPrinterProfileNames() != null && PlatformUtils.isQuickTimeAvailable();
    assert PlatformUtils.getPOSIXPath1("/tmp") == null;
    assert PlatformUtils.showRemoteFileDialogN("", 0, null, "", "", "") == null;
    Pack sound = new Pack((byte[]) null);
    assert PlatformUtils.showAudioSettingsDialog(sound) == null;

    int count = LanguageManager.countAvailableLanguages();
    assert count > 1 && LanguageManager.getLanguageID(count) == 0;
    var english = LanguageManager.getLocaleDescriptorLanguageID(1);
    assert english.getID() == 1 && english.getCode().equals(LanguageManager.getLocaleForLanguageID(1));
    Check.fails(1003, () -> LanguageManager.getLocaleForLanguageID(200));

    Path folder = Pictures.folder();
    MultiCatalogCollection collection = session.newMultiCatalogCollection();
    var catalog = session.newCatalogCollection(folder.resolve("Search.kfe").toString());
    collection.addCatalogCollection(catalog);
    String query = PlatformUtils.convertQuickSearchToComplexQuery1("cat dog", session, collection);
    assert query.contains("cat") && query.contains("dog") : query;
    GUID name = catalog.getCatalog1().getRecordLayout1().getFieldDefinitions1().getFieldDefinition(1).getUID();
    query = PlatformUtils.convertQuickSearchToComplexQuery2("cat", new GUID[] {name}, collection);
    assert query.contains("cat") : query;
    Check.fails(51012, () -> PlatformUtils.convertQuickSearchToComplexQuery2("cat", new GUID[1], collection));
    if (DBEngineModule.hasPreferencesDialog(catalog.getCatalog1())) {
      DBEngineModule.showPreferencesDialog(catalog.getCatalog1());
    }
  }
}
