package com.orvid.pictara;

import java.io.IOException;
import java.net.URISyntaxException;
import java.nio.file.Path;

/** Starts and stops the system for a Java program of its own. An extension finds it started. */
public final class Pictara {
  /** Starts it without windows, on a thread that becomes its main thread. Does nothing when it has been started. */
  public static synchronized void start() {
    System.load(libraryFolder().resolve("PictaraJavaClasses.so").toString());
    PictaraStart1(null);
  }

  /** Objects of this package fail from then on. */
  public static synchronized void stop() {
    PictaraStop1();
  }

  /** The one above that of the jar. */
  private static Path libraryFolder() {
    try {
      Path jar = Path.of(Pictara.class.getProtectionDomain().getCodeSource().getLocation().toURI());
      return jar.toRealPath().getParent().getParent();
    } catch (IOException | URISyntaxException problem) {
      throw new IllegalStateException("The program's folder cannot be found", problem);
    }
  }

  private Pictara() {}

  public static native void PictaraStart1(String unused);

  public static native void PictaraStop1();

  public static native int getLanguageID();

  public static native String findToken(int token);

  public static native void setMaxTools(int maxTools);

  public static native void setToolTimeout(int milliseconds);

  public static native void setAutomaticGarbageCollection(int objects);
}
