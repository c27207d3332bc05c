package sample;

import com.orvid.pictara.CatalogCollection;
import com.orvid.pictara.Pack;
import com.orvid.pictara.plx.PLX;
import com.orvid.pictara.ui.Application;
import com.orvid.pictara.ui.MenuItem;
import com.orvid.pictara.ui.RecordCollection;
import com.orvid.pictara.ui.ToolbarButton;
import com.orvid.pictara.ui.event.CatalogingProcess;
import java.awt.image.BufferedImage;
import java.io.ByteArrayOutputStream;
import java.io.IOException;
import java.io.UncheckedIOException;
import java.nio.file.Files;
import java.nio.file.Path;
import java.util.ArrayList;
import java.util.Collections;
import java.util.List;
import javax.imageio.ImageIO;

/**
 * An extension that keeps a journal of what happens in the program. The user adds a line with a menu item or a button. It
 * answers the command "read", and when the program quits it writes the journal into the file that the property
 * "journal.file" names.
 */
public final class Journal implements PLX {
  private static final int CONTROL_SHIFT = 4 + 1;
  /** A picture for a pack is a record of how it is stored, and of its data. */
  private static final int COMPRESSION = key("TCom");
  private static final int DATA = key("TDat");
  private static final int BYTES = key("Byte");
  private static final int PNG = 3;

  private final List<String> lines = Collections.synchronizedList(new ArrayList<>());

  @Override
  public void start() {
    lines.add("started");
    Application program = Application.getInstance();
    program.addListener(
        new Application.Listener() {
          @Override
          public void catalogOpened(int catalogID, RecordCollection collection) {
            lines.add("catalog opened");
          }

          @Override
          public void catalogingStarted(CatalogingProcess process, CatalogCollection collection) {
            process.addListener(
                new CatalogingProcess.Listener() {
                  @Override
                  public void assetAdded(CatalogCollection collection, String path, int recordID) {
                    lines.add("cataloged " + path);
                  }
                });
          }

          @Override
          public void frontCollectionChanged() {
            lines.add("another window in front");
          }
        });
    // A program without windows has no menus.
    if (program.getMenuBar1().countMenus() > 0) {
      addMenuItem(program);
      addButton(program);
    }
  }

  private void addMenuItem(Application program) {
    MenuItem item = new MenuItem("Note in &Journal");
    item.setShortcut('j', CONTROL_SHIFT);
    program.getMenuBar1().getMenu(0).addMenuItem(0, item);
    item.addListener(
        new MenuItem.Listener() {
          @Override
          public void handleAction() {
            lines.add("noted from the menu");
          }
        });
  }

  private void addButton(Application program) {
    ToolbarButton button = new ToolbarButton(picture());
    button.setTooltip("Note in Journal");
    program.getToolbar1().addButton(0, button);
    button.addListener(
        new ToolbarButton.Listener() {
          @Override
          public void handleAction() {
            lines.add("noted from the tool bar");
          }
        });
  }

  /** A red square with a clear margin. */
  private static Pack picture() {
    BufferedImage image = new BufferedImage(24, 24, BufferedImage.TYPE_INT_ARGB);
    for (int x = 4; x < 20; ++x) {
      for (int y = 4; y < 20; ++y) image.setRGB(x, y, 0xFFC02020);
    }
    ByteArrayOutputStream png = new ByteArrayOutputStream();
    try {
      ImageIO.write(image, "png", png);
    } catch (IOException problem) {
      throw new UncheckedIOException(problem);
    }
    Pack pack = new Pack((byte[]) null);
    pack.initializeAsRecord();
    pack.putInt(COMPRESSION, PNG);
    pack.putItemData(DATA, BYTES, png.toByteArray());
    return pack;
  }

  private static int key(String characters) {
    int key = 0;
    for (char character : characters.toCharArray()) key = key << 8 | character;
    return key;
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
