package com.orvid.pictara.plx;

/**
 * An extension of the program. Its jar names the class in META-INF/services/com.orvid.pictara.plx.PLX, and the class has
 * a public constructor without parameters.
 */
public interface PLX {
  /** Called once, while the program starts: the place to add menus and listeners. */
  default void start() {}

  /** Answers a command that the program or another program sends to this class. On a thread of its own. */
  default String call(String command) throws Exception {
    return null;
  }

  /** Called when the program quits. Afterwards the objects of the program are gone. */
  default void stop() {}
}
