package sample;

import com.orvid.pictara.plx.PLX;
import com.orvid.pictara.ui.Application;
import com.orvid.pictara.ui.RecordCollection;
import java.io.IOException;
import java.io.UncheckedIOException;
import java.nio.file.Files;
import java.nio.file.Path;
import java.util.ArrayList;
import java.util.Collections;
import java.util.List;

/**
 * An extension that keeps a journal of what happens in the program. It answers the command "read", and when the program
 * quits it writes the journal into the file that the property "journal.file" names.
 */
public final class Journal implements PLX {
  private final List<String> lines = Collections.synchronizedList(new ArrayList<>());

  @Override
  public void start() {
    lines.add("started");
    Application.getInstance().addListener(
        new Application.Listener() {
          @Override
          public void catalogOpened(int catalogID, RecordCollection collection) {
            lines.add("catalog opened");
          }

          @Override
          public void frontCollectionChanged() {
            lines.add("another window in front");
          }
        });
  }

  @Override
  public String call(String command) {
    if (!command.equals("read")) {
      throw new IllegalArgumentException("The journal does not know the command " + command + ".");
    }
    return String.join("\n", lines);
  }

  @Override
  public void stop() {
    lines.add("stopped");
    String file = System.getProperty("journal.file");
    if (file == null) {
      return;
    }
    try {
      Files.write(Path.of(file), lines);
    } catch (IOException problem) {
      throw new UncheckedIOException(problem);
    }
  }
}
