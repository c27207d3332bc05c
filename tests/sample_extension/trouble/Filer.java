package trouble;

import com.orvid.pictara.Asset;
import com.orvid.pictara.CatalogCollection;
import com.orvid.pictara.GUID;
import com.orvid.pictara.PictaraSession;
import com.orvid.pictara.Record;
import com.orvid.pictara.Server;
import com.orvid.pictara.ServerCatalog;
import com.orvid.pictara.plx.PLX;
import com.orvid.pictara.ui.Application;
import com.orvid.pictara.ui.RecordCollection;
import java.io.IOException;
import java.io.UncheckedIOException;
import java.nio.file.Files;
import java.nio.file.Path;
import java.util.ArrayList;
import java.util.Arrays;
import java.util.List;

/**
 * Files away what is selected in windows of local and served catalogs: notes that in each record, and moves its file. All
 * happens in the folder that the property "filer.folder" names, where its file "faults" tells what went wrong. Then it
 * quits the program. The server's address is "filer.server".
 */
public final class Filer implements PLX {
  private static final GUID ENGINE = new GUID("{3AB9CAD0-430A-11D2-8CB2-0000C000CDD3}");

  private final List<String> faults = new ArrayList<>();
  private boolean begun;

  @Override
  public void start() {
    if (System.getProperty("filer.folder") == null) return;
    Application program = Application.getInstance();
    program.addListener(
        new Application.Listener() {
          @Override
          public void frontCollectionChanged() {
            if (begun) return;
            begun = true;
            work(program, Path.of(System.getProperty("filer.folder")));
          }
        });
  }

  private void work(Application program, Path folder) {
    try {
      PictaraSession session = program.getCurrentRecordCollection().getPictaraSession();
      Server server = Server.connectToServer1(System.getProperty("filer.server"), true, "pictara", "secret", null);
      for (int size : new int[] {10, 100}) {
        String path = folder.resolve("local" + size + ".kcf").toString();
        catalogFiles(session.newCatalogCollection(path), folder.resolve("local" + size), size);
        fileEveryThird(program.newRecordCollection(path), folder.resolve("local" + size), size);
        String name = "served" + size;
        ServerCatalog served = server.getServerCatalogs().newServerCatalog(name + ".kcf", name, ENGINE);
        served.setIsShared(true);
        CatalogCollection catalog = served.open(null);
        catalogFiles(catalog, folder.resolve(name), size);
        fileEveryThird(program.newRecordCollection1(server, catalog), folder.resolve(name), size);
      }
    } catch (Throwable problem) {
      faults.add(problem + " " + Arrays.toString(problem.getStackTrace()));
    }
    try {
      Files.write(folder.resolve("faults"), faults);
    } catch (IOException problem) {
      throw new UncheckedIOException(problem);
    }
    program.quit();
  }

  private static void catalogFiles(CatalogCollection catalog, Path folder, int size) throws IOException {
    Path card = Files.createDirectories(folder.resolve("card"));
    for (int i = 0; i < size; ++i) Files.writeString(card.resolve("t" + i + ".txt"), "text " + i);
    catalog.catalogAsset1(new Asset(catalog.getPictaraSession(), card.toString(), null), null, null, 0);
  }

  private void fileEveryThird(RecordCollection window, Path folder, int size) throws IOException {
    Path card = folder.resolve("card");
    Path filed = Files.createDirectories(folder.resolve("filed"));
    window.findAll();
    window.deselectAll();
    List<String> expected = new ArrayList<>();
    for (int i = 0; i < size; i += 3) {
      window.selectRecord(i);
      expected.add(window.getRecord(i).getFields1().getField1("Record Name").getValue() + " filed");
    }
    fileSelected(window, new Asset(window.getPictaraSession(), filed.toString(), null));

    List<String> noted = new ArrayList<>();
    for (int i = 0; i < size; ++i) {
      Record record = window.getRecord(i);
      String name = (String) record.getFields1().getField1("Record Name").getValue();
      boolean moved = Files.exists(filed.resolve(name));
      if (moved == Files.exists(card.resolve(name))) faults.add(folder + ": " + name + " is in both folders, or in none");
      if (record.getFields1().getField1("Caption").getHasValue() || moved) {
        noted.add(name + " " + record.getFields1().getField1("Caption").getValue());
      }
    }
    if (!noted.equals(expected)) faults.add(folder + ": " + noted + " instead of " + expected);
    window.closeN();
  }

  private static void fileSelected(RecordCollection window, Asset folder) {
    RecordCollection selected = window.getSelectedRecords();
    for (int i = 0; i < selected.countRecords(); ++i) {
      Record record = selected.getRecord(i);
      record.getFields1().getField1("Caption").setValue("filed");
      record.save();
    }
    selected.getRecords(0).moveAssetsTo(folder);
  }
}
