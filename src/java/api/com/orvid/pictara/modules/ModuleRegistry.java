package com.orvid.pictara.modules;

import com.orvid.pictara.FieldList;
import com.orvid.pictara.Pack;
import com.orvid.pictara.PictaraSession;

/** The modules that the program has found. */
public final class ModuleRegistry {
  private ModuleRegistry() {}

  public static native NativeModules getNativeModules(PictaraSession session);

  public static native FieldList getAvailableRecordFields(PictaraSession session);

  public static native FieldList getAvailableCategoryFields(PictaraSession session);

  public static native void updateAssetFormatsList(PictaraSession session, Pack formats, boolean all,
      Pack modulePreferences);

  public static native void getAvailableAssetFormats(PictaraSession session, Pack formats, Pack modulePreferences);
}
