import com.orvid.pictara.CatalogCollection;
import com.orvid.pictara.Category;
import com.orvid.pictara.GUID;
import com.orvid.pictara.Pack;
import com.orvid.pictara.Pictara;
import com.orvid.pictara.PictaraException;
import com.orvid.pictara.Record;
import com.orvid.pictara.Server;
import com.orvid.pictara.ServerCatalog;
import com.orvid.pictara.ServerCatalogs;
import com.orvid.pictara.UserContext;
import com.orvid.pictara.activitymonitor.ActivityMonitor;
import com.orvid.pictara.usermanagement.AuthenticationManager;
import com.orvid.pictara.utils.JPack;
import java.io.IOException;
import java.net.ServerSocket;
import java.nio.file.Files;
import java.nio.file.Path;
import java.util.Arrays;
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

  private static String address;

  public static void main(String[] arguments) throws Exception {
    Path folder = Files.createTempDirectory("server");
    Process program = start(folder);
    Pictara.start();
    try {
      Check.fails(3002, () -> Server.connectToServer1(address, true, "pictara", "wrong", null));
      Server server = Server.connectToServer1(address, true, "pictara", "secret", null);
      ServerCatalog catalog = testCatalogs(server);
      testUsers(server);
      testActivity(server, catalog);
      testServedRecords(catalog);
      program.destroyForcibly().waitFor();
      Check.fails(0, server::isAlive1);
    } finally {
      program.destroyForcibly();
      Pictara.stop();
    }
  }

  private static Process start(Path folder) throws IOException, InterruptedException {
    String program = System.getProperty("server");
    Process setting = new ProcessBuilder(program, "--folder", folder.toString(), "--set-password").start();
    try (var input = setting.getOutputStream()) {
      input.write("secret\n".getBytes());
    }
    assert setting.waitFor() == 0;
    String port;
    try (ServerSocket probe = new ServerSocket(0)) {
      port = String.valueOf(probe.getLocalPort());
    }
    address = "127.0.0.1:" + port;
    Process server = new ProcessBuilder(program, "--folder", folder.toString(), "--port", port).start();
    String line = server.inputReader().readLine();
    assert line != null && line.endsWith(port) : line;
    return server;
  }

  private static ServerCatalog testCatalogs(Server server) {
    server.isAlive1();
    assert server.getIsAdministrator() && server.sendMessage1("any", null) == null;
    ServerCatalogs catalogs = server.getServerCatalogs();
    int others = catalogs.countServerCatalogs();
    ServerCatalog catalog = catalogs.newServerCatalog("Pictures.kcf", "Pictures", ENGINE);
    assert catalogs.countServerCatalogs() == others + 1 && catalogs.getServerCatalog(others).equals(catalog);
    assert catalogs.getServerCatalog1("Pictures").getID() == catalog.getID();
    assert catalogs.getServerCatalogByID(catalog.getID()).hashCode() == catalog.hashCode();
    Check.fails(0, () -> catalogs.getServerCatalog(others + 1));
    Check.fails(32, () -> catalogs.getServerCatalogByID(catalog.getID() + 1));
    catalog.setIsShared(true);
    assert catalog.getIsShared() && !catalog.getIsPublishedToInternet();
    assert catalog.getParent().equals(catalogs) && catalogs.getParent().equals(server);

    catalogs.newServerCatalog("Other.kcf", "", ENGINE);
    catalogs.removeServerCatalog1("Other");
    assert catalogs.countServerCatalogs() == others + 1;
    return catalog;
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

    monitor.disconnectUser1N(catalog.getID(), user.getInt(CONNECTION), 0, "Bye");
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
