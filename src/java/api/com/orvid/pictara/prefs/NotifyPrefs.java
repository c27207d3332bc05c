package com.orvid.pictara.prefs;

import com.orvid.pictara.NativeObject;
import java.util.Queue;
import java.util.concurrent.ConcurrentLinkedQueue;

/** Chooses the preferences whose changes {@link PreferencesImpl} tells, until the program ends. */
public final class NotifyPrefs extends NativeObject {
  /** Keeps them from the garbage collector, since the program need not. */
  private static final Queue<NotifyPrefs> ALL = new ConcurrentLinkedQueue<>();

  private NotifyPrefs(int peer) {
    super(peer);
    ALL.add(this);
  }

  public native void addPreferencesChangeListener1(String path);

  public native void removePreferencesChangeListener1(String path);
}
