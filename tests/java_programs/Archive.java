import com.orvid.pictara.Asset;
import com.orvid.pictara.CatalogCollection;
import com.orvid.pictara.GUID;
import com.orvid.pictara.Pictara;
import com.orvid.pictara.PictaraSession;
import com.orvid.pictara.Record;
import com.orvid.pictara.Server;
import com.orvid.pictara.ServerCatalog;
import java.io.IOException;
import java.nio.file.Files;
import java.nio.file.Path;
import java.util.ArrayList;
import java.util.Arrays;
import java.util.List;

/** A folder of text files, and catalogs for them: each a file there or, with a server, one that it serves. */
final class Archive {
  interface Program {
    void run(Archive archive) throws Exception;
  }

  private static final GUID ENGINE = new GUID("{3AB9CAD0-430A-11D2-8CB2-0000C000CDD3}");

  final Path folder;
  /** How many records the program should work on. */
  final int size;
  private final PictaraSession session;
  private final Server server;

  private Archive(Path folder, int size, PictaraSession session, Server server) {
    this.folder = folder;
    this.size = size;
    this.session = session;
    this.server = server;
  }

  /** Runs the program over few and over many records, in local and in served catalogs. */
  static void test(Program program) throws Exception {
    ServerProgram started = ServerProgram.start(Files.createTempDirectory("server"));
    Pictara.start();
    try {
      PictaraSession session = new PictaraSession();
      Server server = Server.connectToServer1(started.address(), true, "pictara", "secret", null);
      for (int size : new int[] {10, 100}) {
        program.run(new Archive(Files.createTempDirectory("local"), size, session, null));
        program.run(new Archive(Files.createTempDirectory("served"), size, session, server));
      }
    } finally {
      started.process().destroyForcibly();
      Pictara.stop();
    }
  }

  PictaraSession session() {
    return session;
  }

  boolean isServed() {
    return server != null;
  }

  CatalogCollection newLocalCatalog(String name) {
    return session.newCatalogCollection(folder.resolve(name + ".kcf").toString());
  }

  CatalogCollection newCatalog(String name) {
    if (server == null) return newLocalCatalog(name);
    ServerCatalog catalog = server.getServerCatalogs().newServerCatalog(name + size + ".kcf", name + size, ENGINE);
    catalog.setIsShared(true);
    return catalog.open(null);
  }

  /** Each file has the path below this folder as its text. */
  Path write(String path) throws IOException {
    Path file = folder.resolve(path);
    Files.createDirectories(file.getParent());
    return Files.writeString(file, path);
  }

  Asset asset(String path) {
    return new Asset(session, folder.resolve(path).toString(), null);
  }

  static String pathOf(Record record) {
    return record.getAssetReference().getAsset(false, null).getAsFilePath();
  }

  /** What an export holds of each record, sorted: the values of these fields, and the categories but for folders. */
  List<String> exported(CatalogCollection catalog, String... fields) throws IOException {
    Path file = folder.resolve("export.txt");
    catalog.findAll();
    catalog.getRecords().exportRecordsToPath(file.toString(), true);
    List<String> lines = Arrays.asList(Files.readString(file).split("\r"));
    List<String> names = Arrays.asList(lines.get(lines.indexOf("%Fieldnames") + 1).split("\t"));
    List<String> records = new ArrayList<>();
    for (String line : lines.subList(lines.indexOf("%Data") + 1, lines.size())) {
      List<String> values = Arrays.asList(line.split("\t", -1));
      List<String> chosen = new ArrayList<>();
      for (String field : fields) chosen.add(values.get(names.indexOf(field)));
      for (String category : values.subList(names.size(), values.size())) {
        if (!category.startsWith("$Sources:")) chosen.add(category);
      }
      records.add(String.join(" | ", chosen));
    }
    records.sort(null);
    return records;
  }
}
