package com.orvid.pictara.modules;

import com.orvid.pictara.Catalog;

/** The catalog database as a module with settings. */
public final class DBEngineModule {
  private DBEngineModule() {}

  public static native boolean hasPreferencesDialog(Catalog catalog);

  public static native void showPreferencesDialog(Catalog catalog);
}
