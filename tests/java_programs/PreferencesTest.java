import com.orvid.pictara.Catalog;
import com.orvid.pictara.MultiCatalogCollection;
import com.orvid.pictara.Pack;
import com.orvid.pictara.Pictara;
import com.orvid.pictara.PictaraSession;
import com.orvid.pictara.UserContext;
import com.orvid.pictara.prefs.NotifyPrefs;
import com.orvid.pictara.prefs.PreferencesImpl;
import com.orvid.pictara.utils.JPack;
import java.nio.ByteBuffer;
import java.util.Arrays;
import java.util.Map;
import java.util.concurrent.BlockingQueue;
import java.util.concurrent.LinkedBlockingQueue;
import java.util.concurrent.TimeUnit;
import java.util.function.Function;

/** Options are stored, loaded and listened to, and named sets made, renamed and deleted. */
final class PreferencesTest {
  private static final int KEY = 0x4B657920;
  private static final int PRINT_SETS = 0x50727453;

  private static final int NOT_FOUND = 33087;

  private static PictaraSession session;

  public static void main(String[] arguments) throws Exception {
    Pictara.start();
    session = new PictaraSession();
    testOptions();
    testSets();
    testUser();
    Pictara.stop();
  }

  private static void testOptions() throws Exception {
    String user = session.getUserContext().getUniqueUserID1().replaceAll("[/:\\[\\]]", "\\\\$0");
    String path = "/USRS/[UUID]:[" + user + "]/Test";
    BlockingQueue<String> changes = new LinkedBlockingQueue<>();
    PreferencesImpl.Listener listener =
        (changed, place, key) -> changes.add(changed.getLanguageID() + place + key + Thread.currentThread().getId());
    PreferencesImpl.addListener(listener);
    NotifyPrefs notifier = PreferencesImpl.createNotifyPrefs(session);
    notifier.addPreferencesChangeListener1(path);

    assert PreferencesImpl.loadPreferences(session, path) == null;
    Pack options = new Pack((byte[]) null);
    options.initializeAsRecord();
    options.putString(KEY, "value");
    PreferencesImpl.savePreferences(session, options.getData(0), path);
    JPack stored = PreferencesImpl.loadPreferences(session, path);
    assert new Pack(stored.getData()).getString(KEY).equals("value");
    assert new Pack(PreferencesImpl.loadPreferences(session, "/").getData()).countItems() > 0;

    String change = changes.poll(10, TimeUnit.SECONDS);
    assert change != null && change.startsWith(session.getLanguageID() + path + path) : change;
    assert !change.endsWith(path + Thread.currentThread().getId());
    notifier.removePreferencesChangeListener1(path);
    PreferencesImpl.savePreferences(session, options.getData(0), path);
    assert changes.poll(200, TimeUnit.MILLISECONDS) == null;

    PreferencesImpl.createNotifyPrefs(session).addPreferencesChangeListener1(path);
    for (int i = 0; i < 4; ++i) {
      System.gc();
      Thread.sleep(50);
    }
    PreferencesImpl.savePreferences(session, options.getData(0), path);
    assert changes.poll(10, TimeUnit.SECONDS) != null : "The garbage collector has ended it";

    Check.fails(1003, () -> PreferencesImpl.savePreferences(null, options.getData(0), path));
    Check.fails(1003, () -> PreferencesImpl.savePreferences(session, null, path));
    Check.fails(1003, () -> PreferencesImpl.savePreferences(session, new byte[] {1, 2, 3}, path));
  }

  private static void testSets() {
    Pack set = new Pack((byte[]) null);
    set.initializeAsRecord();
    PreferencesImpl.createRecordViewSet(session, "Views", false, set);
    PreferencesImpl.renameRecordViewSet(session, "Views", "My views");
    Check.fails(6, () -> PreferencesImpl.renameRecordViewSet(session, "Views", "Others"));
    PreferencesImpl.deleteRecordViewSet(session, "My views");

    JPack made = PreferencesImpl.createNamedSet(session, PRINT_SETS, "Prints", false, new JPack(set.getData(0)));
    assert made.getData().length > set.getDataSize();
    PreferencesImpl.renameNamedSet(session, PRINT_SETS, "Prints", "Sheets");
    PreferencesImpl.deleteNamedSet(session, PRINT_SETS, "Sheets");
    Check.fails(NOT_FOUND, () -> PreferencesImpl.deleteNamedSet(session, PRINT_SETS, "Sheets"));

    MultiCatalogCollection collection = session.newMultiCatalogCollection();
    JPack saved = PreferencesImpl.createCollectionSet1(session, "Holidays", false, false, collection);
    assert new String(saved.getData(), java.nio.charset.StandardCharsets.UTF_16BE).contains("Holidays");
    Check.fails(1003, () -> PreferencesImpl.createCollectionSet1(session, "None", false, false, null));
  }

  private static void testUser() throws Exception {
    UserContext user = session.getUserContext();
    assert user.hasPermission("$CreateRecords", null);
    assert user.getPictaraSession() != null && !user.getLoginName().isEmpty();
    Check.fails(1003, () -> user.getPermissionsN(null));
    Check.fails(54, user::isGuestN);
    var collection = session.newCatalogCollection(Pictures.folder().resolve("Users.kfe").toString());
    var catalog = collection.getCatalog1();
    testSetNames(user, catalog);
    assert user.hasRecordPermission1("$ModifyRecords", collection.getRecords().newRecord());
    var entries = catalog.getUserPermissions();
    var ann = entries.addUserPermission("Ann");
    ann.setCanDeleteRecords(true);
    ann.setCategoryFilter("");
    assert entries.getUserPermission1("ann").getCanDeleteRecords() && ann.getGroupID() == 0;
    entries.removeUserPermission1("Ann");
    Check.fails(NOT_FOUND, ann::getName);
    Check.fails(NOT_FOUND, () -> entries.getUserPermission1("Ann"));
  }

  /** The names of each kind of set come from a method of its own. */
  private static void testSetNames(UserContext user, Catalog catalog) {
    Map<String, Function<Catalog, String[]>> kinds = Map.of(
        "RCVW", user::getRecordViewSetNames1, "CTVW", user::getCategoryViewSetNames1,
        "AHST", user::getAssetHandlingSetNames1, "AASt", user::getAssetActionNames1,
        "RQry", user::getRecordQueryNames1, "CQry", user::getCategoryQueryNames1,
        "MDTL", user::getMetadataTemplateNames1, "PrtS", user::getPrintSetNames1,
        "RecF", user::getRecordFilterNames1, "PeTL", user::getPermissionTemplateNames1);
    Pack empty = new Pack((byte[]) null);
    empty.initializeAsRecord();
    for (String kind : kinds.keySet()) {
      int code = ByteBuffer.wrap(kind.getBytes()).getInt();
      PreferencesImpl.createNamedSet(session, code, "Only " + kind, false, new JPack(empty.getData(0)));
    }
    kinds.forEach((kind, names) -> {
      String[] found = names.apply(catalog);
      assert Arrays.asList(found).contains("Only " + kind) : kind + ": " + Arrays.toString(found);
    });
  }
}
