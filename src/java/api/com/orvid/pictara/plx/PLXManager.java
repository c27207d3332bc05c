package com.orvid.pictara.plx;

import java.io.BufferedReader;
import java.io.File;
import java.io.IOException;
import java.io.InputStreamReader;
import java.net.URL;
import java.net.URLClassLoader;
import java.nio.charset.StandardCharsets;
import java.util.Arrays;
import java.util.Collections;
import java.util.LinkedHashMap;
import java.util.Map;

/**
 * Finds the extensions, each in a jar of the folder that the property "folionix.extensions" names, and passes commands
 * to them. Every jar has a class loader of its own. What fails is reported to the error output, and the rest goes on.
 */
public final class PLXManager {
  private static final String SERVICES = "META-INF/services/" + PLX.class.getName();

  /** The running extensions by the names of their classes, in the order of their starts. */
  private static final Map<String, PLX> running = Collections.synchronizedMap(new LinkedHashMap<>());

  private PLXManager() {}

  /** Tells the program that the extensions are there. */
  public static native void setInitedN();

  /** Called by the program's configuration, and so is {@link #stop}. */
  public static void start() {
    File folder = new File(System.getProperty("folionix.extensions", ""));
    File[] jars = folder.listFiles((parent, name) -> name.endsWith(".jar"));
    if (jars != null) {
      Arrays.sort(jars);
      for (File jar : jars) {
        startJar(jar);
      }
    }
    setInitedN();
  }

  public static void stop() {
    String[] names = getRunning();
    for (int index = names.length - 1; index >= 0; --index) {
      try {
        enter(running.remove(names[index])).stop();
      } catch (Throwable failure) {
        report(names[index], failure);
      }
    }
  }

  /** Called by the program. */
  static String callPLX(String plugInClass, String command) throws Exception {
    PLX extension = running.get(plugInClass);
    if (extension == null) {
      throw new ClassNotFoundException("There is no extension " + plugInClass + ".");
    }
    return enter(extension).call(command);
  }

  /** Called by the program. */
  static String[] getRunning() {
    synchronized (running) {
      return running.keySet().toArray(new String[0]);
    }
  }

  private static void startJar(File jar) {
    try {
      // Never closed, since an extension may load classes for as long as it runs.
      URLClassLoader loader = new URLClassLoader(new URL[] {jar.toURI().toURL()}, PLXManager.class.getClassLoader());
      URL services = loader.findResource(SERVICES);
      if (services == null) {
        throw new IOException("It has no " + SERVICES + ".");
      }
      try (BufferedReader lines =
          new BufferedReader(new InputStreamReader(services.openStream(), StandardCharsets.UTF_8))) {
        for (String line = lines.readLine(); line != null; line = lines.readLine()) {
          String name = line.replaceFirst("#.*", "").trim();
          if (!name.isEmpty()) {
            startExtension(name, loader);
          }
        }
      }
    } catch (Throwable failure) {
      report(jar.getPath(), failure);
    }
  }

  private static void startExtension(String name, ClassLoader loader) {
    try {
      if (running.containsKey(name)) {
        throw new IllegalStateException("Another jar has an extension of that name.");
      }
      PLX extension = Class.forName(name, true, loader).asSubclass(PLX.class).getConstructor().newInstance();
      enter(extension).start();
      running.put(name, extension);
    } catch (Throwable failure) {
      report(name, failure);
    }
  }

  /** Libraries look for their parts through the thread's loader. */
  private static PLX enter(PLX extension) {
    Thread.currentThread().setContextClassLoader(extension.getClass().getClassLoader());
    return extension;
  }

  private static void report(String where, Throwable failure) {
    System.err.println("The extension " + where + " failed:");
    failure.printStackTrace();
  }
}
