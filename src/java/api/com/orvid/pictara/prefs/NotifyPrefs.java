package com.orvid.pictara.prefs;

import com.orvid.pictara.NativeObject;

/** Chooses the preferences whose changes {@link PreferencesImpl} tells. */
public final class NotifyPrefs extends NativeObject {
  private NotifyPrefs(int peer) {
    super(peer);
  }

  public native void addPreferencesChangeListener1(String path);

  public native void removePreferencesChangeListener1(String path);
}
