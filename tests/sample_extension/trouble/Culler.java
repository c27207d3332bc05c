package trouble;

import com.orvid.pictara.GUID;
import com.orvid.pictara.plx.PLX;
import com.orvid.pictara.ui.Application;
import com.orvid.pictara.ui.MenuItem;
import com.orvid.pictara.ui.RecordCollection;
import java.io.IOException;
import java.io.UncheckedIOException;
import java.nio.file.Files;
import java.nio.file.Path;
import java.nio.file.StandardOpenOption;

/**
 * Thinks about each rating for a while, and then leaves it to the program. Writes into the file that the property
 * "culler.notes" names what is clicked, and which record has got how many stars.
 */
public final class Culler implements PLX {
  private static final GUID RECORD_NAME = new GUID("{AF4B2E00-5F6A-11D2-8F20-0000C0E166DC}");
  private static final int NO_STARS = 1782;

  private final String notes = System.getProperty("culler.notes");

  @Override
  public void start() {
    if (notes == null) return;
    Application program = Application.getInstance();
    program.addListener(
        new Application.Listener() {
          @Override
          public void recordSelectionChanged(RecordCollection records) {
            if (records.countSelectedRecords1() == 1) note("selected " + selectedIn(program));
          }
        });
    for (int stars = 1; stars <= 5; ++stars) {
      MenuItem item = program.getMenuBar1().findMenuItem(NO_STARS + stars);
      String rating = " has " + stars;
      item.addListener(
          new MenuItem.Listener() {
            @Override
            public void handleAction() {
              think();
              item.defaultActionHandler();
              note(selectedIn(program) + rating);
            }
          });
    }
  }

  private static void think() {
    try {
      Thread.sleep(200);
    } catch (InterruptedException problem) {
      Thread.currentThread().interrupt();
    }
  }

  private static Object selectedIn(Application program) {
    RecordCollection selected = program.getCurrentRecordCollection().getSelectedRecords();
    return selected.getRecord(0).getFields1().getFieldByID1(RECORD_NAME).getValue();
  }

  private void note(String line) {
    try {
      Files.writeString(Path.of(notes), line + "\n", StandardOpenOption.CREATE, StandardOpenOption.APPEND);
    } catch (IOException problem) {
      throw new UncheckedIOException(problem);
    }
  }
}
