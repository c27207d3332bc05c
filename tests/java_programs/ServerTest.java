import com.orvid.pictara.CatalogCollection;
import com.orvid.pictara.Category;
import com.orvid.pictara.GUID;
import com.orvid.pictara.MultiCatalogCollection;
import com.orvid.pictara.Pack;
import com.orvid.pictara.Pictara;
import com.orvid.pictara.PictaraException;
import com.orvid.pictara.PictaraSession;
import com.orvid.pictara.Record;
import com.orvid.pictara.Server;
import com.orvid.pictara.ServerCatalog;
import com.orvid.pictara.ServerCatalogs;
import com.orvid.pictara.UserContext;
import com.orvid.pictara.activitymonitor.ActivityMonitor;
import com.orvid.pictara.prefs.PreferencesImpl;
import com.orvid.pictara.usermanagement.AuthenticationManager;
import com.orvid.pictara.utils.JPack;
import java.nio.file.Files;
import java.nio.file.Path;
import java.util.Arrays;
import java.util.Date;
import java.util.concurrent.BlockingQueue;
import java.util.concurrent.LinkedBlockingQueue;
import java.util.concurrent.TimeUnit;

/** A catalog server, with its catalogs, users and connections. */
final class ServerTest {
  private static final GUID ENGINE = new GUID("{3AB9CAD0-430A-11D2-8CB2-0000C000CDD3}");
  private static final GUID NAME = new GUID("{AF4B2E00-5F6A-11D2-8F20-0000C0E166DC}");
  private static final int USER_NAME = 0x554E616D;
  private static final int NAMES = 0x4E616D65;
  private static final int CONNECTION = 0x436F4944;

  // The values in a user's pack, and some of their fields.
  private static final int VALUES = 0x4656616C;
  private static final int FIELD = 0x47554944;
  private static final int VALUE = 0x56616C75;
  private static final GUID PASSWORD = new GUID("{24B7790B-6646-4CFE-9FEB-5879FD1B8DA4}");
  private static final GUID PROVIDER = new GUID("{BCEC7B2A-62F6-44AF-9948-63B844EC686B}");
  private static final GUID EXPIRY = new GUID("{1832C66A-FFE0-44C7-B11E-10AE1EF991F2}");

  private static String address;

  public static void main(String[] arguments) throws Exception {
    Path folder = Files.createTempDirectory("server");
    ServerProgram started = ServerProgram.start(folder);
    Process program = started.process();
    address = started.address();
    Pictara.start();
    try {
      Check.fails(3002, () -> Server.connectToServer1(address, true, "pictara", "wrong", null));
      Server server = Server.connectToServer1(address, true, "pictara", "secret", null);
      ServerCatalog catalog = testCatalogs(server);
      testUsers(server);
      testOptions(server);
      testActivity(server, catalog);
      testServedRecords(catalog);
      testEnd(server, catalog, program);
      Check.fails(0, server::isAlive1);
    } finally {
      program.destroyForcibly();
      Pictara.stop();
    }
  }

  private static ServerCatalog testCatalogs(Server server) {
    server.isAlive1();
    assert server.getIsAdministrator() && server.sendMessage1("any", null) == null;
    ServerCatalogs catalogs = server.getServerCatalogs();
    int others = catalogs.countServerCatalogs();
    Server waiting = Server.connectToServer1(address, false, "pictara", "secret", null);
    ServerCatalogs known = waiting.getServerCatalogs();
    assert known.countServerCatalogs() == others;
    ServerCatalog catalog = catalogs.newServerCatalog("Pictures.kcf", "Pictures", ENGINE);
    assert catalogs.countServerCatalogs() == others + 1 && catalogs.getServerCatalog(others).equals(catalog);
    assert catalogs.getServerCatalog1("Pictures").getID() == catalog.getID();
    assert catalogs.getServerCatalogByID(catalog.getID()).hashCode() == catalog.hashCode();
    Check.fails(0, () -> catalogs.getServerCatalog(others + 1));
    Check.fails(32, () -> catalogs.getServerCatalogByID(catalog.getID() + 1));
    catalog.setIsShared(true);
    assert catalog.getIsShared() && !catalog.getIsPublishedToInternet();
    assert catalog.getParent().equals(catalogs) && catalogs.getParent().equals(server);

    // Others hear of it, also when it has taken the name of another one.
    assert waiting.getServerCatalogs().countServerCatalogs() == others + 1;
    ServerCatalog former = catalogs.newServerCatalog("Former.kcf", "Today", ENGINE);
    assert known.getServerCatalog1("Today").getID() == former.getID();
    rename(former, "Yesterday");
    ServerCatalog present = catalogs.newServerCatalog("Present.kcf", "Today", ENGINE);
    assert known.getServerCatalog1("Today").getID() == present.getID();
    catalogs.removeServerCatalogByID(former.getID());
    catalogs.removeServerCatalogByID(present.getID());

    catalogs.newServerCatalog("Other.kcf", "", ENGINE).open(null);
    catalogs.removeServerCatalog1("Other");  // also while somebody uses it
    assert catalogs.countServerCatalogs() == others + 1;
    return catalog;
  }

  private static void rename(ServerCatalog catalog, String name) {
    CatalogCollection records = catalog.open(null);
    records.getCatalog1().setName(name);
    records.close();
  }

  /** What one connection writes, another reads. */
  private static void testServedRecords(ServerCatalog catalog) {
    String name = "Rivi\u00e8re \ud83c\udfa8";
    CatalogCollection writer = catalog.open(null);
    Record record = writer.getRecords().newRecord();
    record.getFields1().getFieldByID1(NAME).setValue(name);
    Category category = writer.getCategoryTree().newCategory1("Rivers");
    record.getCategories().addRecordCategory(category.getID());
    record.save();

    Server other = Server.connectToServer1(address, false, "pictara", "secret", null);
    CatalogCollection reader = other.getServerCatalogs().getServerCatalog1("Pictures").open(null);
    assert reader.getCatalog1().getIsRemoteCatalog();
    int matches = reader.findMatchingRecords(new int[] {category.getID()}, 0);
    assert matches == 1 : matches + " of " + reader.getRecords().countRecords();
    Record found = reader.getRecords().getRecord(0);
    assert found.getFields1().getFieldByID1(NAME).getValue().equals(name);
    assert found.getCategories().getCategory(0).getName().equals("Rivers");
    found.deleteRecord();
    writer.findAll();
    assert writer.getRecords().countRecords() == 0;
    reader.close();
    writer.close();
  }

  /** A collection that is gone leaves its catalogs open, and one that stays hears when they close with their server. */
  private static void testEnd(Server server, ServerCatalog catalog, Process program) throws Exception {
    CatalogCollection records = catalog.open(null);
    records.getCatalog1().getRecordLayout1().getFieldDefinitions1().getFieldDefinition1("Title");
    MultiCatalogCollection collection = server.newMultiCatalogCollection();
    collection.addCatalogCollection(records);
    MultiCatalogCollection garbage = server.newMultiCatalogCollection();
    garbage.addCatalogCollection(records);
    garbage.finalizeNative();
    records.getRecords().newRecord();
    collection.findAll();
    assert collection.countRecords() == 1 && records.getRecords().countRecords() == 1;

    BlockingQueue<Integer> closed = new LinkedBlockingQueue<>();
    collection.addListener(
        new MultiCatalogCollection.Listener() {
          @Override
          public void catalogClosed(int catalogID) {
            closed.add(catalogID);
          }
        });
    int id = collection.getCatalogIDs()[0];
    program.destroyForcibly().waitFor();
    assert Integer.valueOf(id).equals(closed.poll(30, TimeUnit.SECONDS));
  }

  private static void testUsers(Server server) throws Exception {
    AuthenticationManager manager = AuthenticationManager.getAuthenticationManager2(server);
    AuthenticationManager other = AuthenticationManager.getAuthenticationManager1(address, "pictara", "secret");
    BlockingQueue<String> events = new LinkedBlockingQueue<>();
    AuthenticationManager.Listener listener = new AuthenticationManager.Listener() {
      @Override
      public void userAdded(String name) {
        events.add("added " + name);
      }

      @Override
      public void roleRenamed(String name, String newName) {
        events.add(name + " is " + newName);
      }
    };
    other.addListener(listener);
    assert manager.isAdmin();
    if (manager.isSimpleMode()) manager.setAdvancedMode();

    manager.saveUser1("Ann", manager.createUser1("Ann"));
    assert Arrays.asList(manager.getUserNamesAsArray()).contains("Ann");
    byte[] ann = manager.getUserData("Ann");
    manager.saveUser1("Ann", ann);
    assert Arrays.equals(manager.getUserData("Ann"), ann) && new Pack(ann).countItems() > 0;
    assert manager.getUsersData().length == manager.getUserNamesAsArray().length;
    assert new Pack(manager.duplicateUserN("Ann", "Bob").getData()).countItems() > 0;

    UserContext user = server.getPictaraSession().getUserContext();
    assert !user.isGuestN() && user.getLoginName().equals("pictara") : user.getLoginName();
    assert user.getServerPermissionsN().length == 0;  // an administrator needs none
    for (GUID id : manager.getFieldDefinitionGUIDsAsArray()) {
      user.getFieldValue(id, user.getFieldType(id) == 7 ? 1 : 0);
      assert !user.getFieldName(id, 1).isEmpty();
    }

    testOwnRecord(manager);

    manager.saveRole1("Guards", manager.createRole1("Guards"));
    manager.renameRole1("Guards", "Keepers");
    assert Arrays.asList(manager.getRoleNamesAsArray()).contains("Keepers");
    assert manager.getRolesData().length == manager.getRoleNamesAsArray().length;
    manager.deleteRole1("Keepers");

    GUID field = new GUID("{11111111-2222-3333-4444-555555555555}");
    Pack definition = new Pack(manager.createFieldDefinition1(field, "Phone", 0));
    Pack names = definition.getPackage(NAMES);
    names.putString(0, "Phone");
    definition.putPackage(NAMES, names);
    manager.saveFieldDefinition1(field, definition.getData(0));
    assert new Pack(manager.getFieldDefinitionData(field)).getPackage(NAMES).getString(0).equals("Phone");
    GUID[] fields = manager.getFieldDefinitionGUIDsAsArray();
    assert Arrays.asList(fields).contains(field) && manager.getFieldDefinitionsData().length == fields.length;
    assert new Pack(manager.getUsersFieldValuesPack(fields)).countItems() > 0;
    Check.fails(51012, () -> manager.getUsersFieldValuesPack(new GUID[1]));
    manager.deleteFieldDefinition1(field);

    Check.fails(0, () -> manager.createOpenCatalogClientGroup1("Web"));  // this server has none
    assert manager.getServerSettingsData() != null;

    assert "added Ann".equals(events.poll(10, TimeUnit.SECONDS));
    String renamed = events.poll(10, TimeUnit.SECONDS);
    if ("added Bob".equals(renamed)) renamed = events.poll(10, TimeUnit.SECONDS);
    assert "Guards is Keepers".equals(renamed) : renamed;
    other.removeListener(listener);
    manager.deleteUser1("Ann");
    Check.fails(113, () -> manager.getUserData("Ann"));
  }

  /** What users are told of themselves comes in the form of the field's type. */
  private static void testOwnRecord(AuthenticationManager manager) {
    GUID born = new GUID("{22222222-2222-3333-4444-555555555555}");
    manager.createFieldDefinition1(born, "Born", 4);
    Pack ann = new Pack(manager.getUserData("Ann"));
    Pack values = ann.getPackage(VALUES);
    values.putPackageAt(valueOf(PASSWORD, "pw"), -1);
    values.putPackageAt(valueOf(born, 1000), -1);
    values.putPackageAt(valueOf(PROVIDER, 1), -1);
    ann.putPackage(VALUES, values);
    manager.saveUser1("Ann", ann.getData(0));

    UserContext user =
        Server.connectToServer1(address, false, "Ann", "pw", null).getPictaraSession().getUserContext();
    assert user.getLoginName().equals("Ann") && !user.hasPermission("$CreateRecords", null);
    assert user.findFieldByName(user.getFieldName(PROVIDER, 1)).equals(PROVIDER);
    assert user.getFieldType(born) == 4 && user.getFieldValue(born, 0).equals(new Date(1_000_000));
    assert user.getFieldValue(PROVIDER, 0).equals(1) && user.getFieldValue(PROVIDER, 1) instanceof String;
    assert user.getFieldValue(EXPIRY, 0) == null;
    Check.fails(10, () -> user.getFieldValue(new GUID(), 0));
    manager.deleteFieldDefinition1(born);
  }

  private static Pack valueOf(GUID field, Object value) {
    Pack pack = new Pack((byte[]) null);
    pack.initializeAsRecord();
    pack.putGUID(FIELD, field);
    if (value instanceof Integer number) {
      pack.putInt(VALUE, number);
    } else {
      pack.putString(VALUE, (String) value);
    }
    return pack;
  }

  /** A change is heard on every connection. */
  private static void testOptions(Server server) throws Exception {
    PictaraSession session = server.getPictaraSession();
    String user = session.getUserContext().getUniqueUserID1().replaceAll("[/:\\[\\]]", "\\\\$0");
    String path = "/USRS/[UUID]:[" + user + "]/Test";
    BlockingQueue<String> changes = new LinkedBlockingQueue<>();
    PreferencesImpl.Listener listener = (changed, place, key) -> changes.add(place);
    PreferencesImpl.addListener(listener);
    PreferencesImpl.createNotifyPrefs(session).addPreferencesChangeListener1(path);
    Server other = Server.connectToServer1(address, false, "pictara", "secret", null);
    Pack options = new Pack((byte[]) null);
    options.initializeAsRecord();
    PreferencesImpl.savePreferences(other.getPictaraSession(), options.getData(0), path);
    String change = changes.poll(10, TimeUnit.SECONDS);
    assert path.equals(change) : change;
    PreferencesImpl.removeListener(listener);
  }

  private static void testActivity(Server server, ServerCatalog catalog) throws Exception {
    Server guest = Server.connectToServer1(address, false, "pictara", "secret", null);
    CatalogCollection collection = guest.getServerCatalogs().getServerCatalogByID(catalog.getID()).open(null);
    ActivityMonitor monitor = new ActivityMonitor(server);
    assert monitor.getServerN().equals(server) && monitor.getCatalogActivityN(catalog.getID()) >= 0;
    JPack[] users = monitor.getConnectedUsersN(catalog.getID());
    assert users.length > 0;
    Pack user = new Pack(users[0].getData());
    assert user.getString(USER_NAME).equals("pictara") : user;
    BlockingQueue<Float> activities = new LinkedBlockingQueue<>();
    ActivityMonitor.Listener listener = new ActivityMonitor.Listener() {
      @Override
      public void activityChanged(float activity) {
        activities.add(activity);
      }
    };
    monitor.addListener(listener);
    Float activity = null;
    for (int i = 0; i < 100 && activity == null; ++i) {
      monitor.getCatalogActivityN(catalog.getID());
      activity = activities.poll(100, TimeUnit.MILLISECONDS);
    }
    assert activity != null && activity >= 0;
    monitor.removeListener(listener);

    monitor.disconnectUser1N(catalog.getID(), user.getInt(CONNECTION), 0, null);
    for (int i = 0; i < 100 && isOpen(collection); ++i) Thread.sleep(100);
    assert !isOpen(collection);
    Check.fails(32, () -> monitor.getCatalogActivityN(-1));
  }

  private static boolean isOpen(CatalogCollection collection) {
    try {
      collection.findAll();
      return true;
    } catch (PictaraException closed) {
      return false;
    }
  }
}
