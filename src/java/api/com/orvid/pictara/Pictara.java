package com.orvid.pictara;

import java.io.IOException;
import java.net.URISyntaxException;
import java.nio.file.Path;

/** Starts and stops the system for a Java program of its own. An extension finds it started. */
public final class Pictara {
  private static boolean loaded;

  /** Starts it without windows. Does nothing when it runs already, as it does for an extension. */
  public static synchronized void start() {
    if (!loaded) {
      System.load(libraryFolder().resolve("PictaraJavaClasses.so").toString());
      Runtime.getRuntime().addShutdownHook(new Thread(Pictara::stop));
      loaded = true;
    }
    PictaraStart1(null);
    new PictaraSession().finalizeNative(); // throws when the start has failed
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
