package trouble;

import com.orvid.pictara.PictaraException;
import com.orvid.pictara.plx.PLX;
import com.orvid.pictara.ui.Application;
import com.orvid.pictara.ui.RecordCollection;
import java.io.IOException;
import java.io.UncheckedIOException;
import java.nio.file.Files;
import java.nio.file.Path;
import java.util.ArrayList;
import java.util.List;

/**
 * Opens the catalog that the property "visitor.catalog" names, closes it again, writes beside it what happened, and quits
 * the program.
 */
public final class Visitor implements PLX {
  private final List<Object> found = new ArrayList<>();
  private int openedCatalogs;

  @Override
  public void start() {
    if (System.getProperty("visitor.catalog") == null) {
      return;
    }
    Application program = Application.getInstance();
    program.addListener(
        new Application.Listener() {
          @Override
          public void catalogOpened(int catalogID, RecordCollection collection) {
            ++openedCatalogs;
            if (openedCatalogs == 1) {
              visit(program, System.getProperty("visitor.catalog"));
            } else {
              leave(program, catalogID, collection);
            }
          }
        });
  }

  private void visit(Application program, String catalog) {
    fails(() -> program.newRecordCollection(catalog + ".missing"));
    program.setModal1(true);
    program.setModal1(false);
    found.add(program.getMenuBar1() != null);
    found.add(program.getToolbar1() != null);
    found.add(program.getRecordCollections1() != null);
    found.add(program.newRecordCollection(catalog) != null);
    found.add(program.getCurrentRecordCollection() != null);
  }

  private void leave(Application program, int catalogID, RecordCollection collection) {
    program.catalogClosedOver(catalogID, collection);
    fails(() -> program.catalogClosedOver(catalogID, collection));
    try {
      Files.writeString(Path.of(System.getProperty("visitor.catalog") + ".txt"), found.toString());
    } catch (IOException problem) {
      throw new UncheckedIOException(problem);
    }
    program.quit();
  }

  private void fails(Runnable call) {
    try {
      call.run();
      found.add("no exception");
    } catch (PictaraException expected) {
      found.add("exception");
    }
  }
}
