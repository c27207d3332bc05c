package trouble;

import com.orvid.pictara.plx.PLX;
import com.orvid.pictara.ui.Application;
import java.util.concurrent.CountDownLatch;

/** Fails in the way that the property "trouble" names. */
public final class Trouble implements PLX {
  @Override
  public void start() {
    fail("start");
    Application.getInstance().addListener(
        new Application.Listener() {
          @Override
          public void frontCollectionChanged() {
            fail("listener");
          }
        });
  }

  /** The command is the kind of trouble. */
  @Override
  public String call(String command) {
    make(command);
    return null;
  }

  @Override
  public void stop() {
    fail("stop");
  }

  private static void fail(String place) {
    String trouble = System.getProperty("trouble", "");
    if (trouble.startsWith(place + " ")) {
      make(trouble.substring(place.length() + 1));
    }
  }

  private static void make(String trouble) {
    switch (trouble) {
      case "throws" -> throw new IllegalStateException();
      case "hangs" -> hang();
      case "exits" -> System.exit(1);
      default -> {}
    }
  }

  private static void hang() {
    while (true) {
      try {
        new CountDownLatch(1).await();
      } catch (InterruptedException ignored) {
        // It goes on hanging.
      }
    }
  }
}
