package com.orvid.pictara.utils;

import com.orvid.pictara.GUID;
import com.orvid.pictara.MultiCatalogCollection;
import com.orvid.pictara.Pack;
import com.orvid.pictara.PictaraSession;

/** Services of the desktop. */
public final class PlatformUtils {
  private PlatformUtils() {}

  public static native String[] getFontFamilyNames();

  public static native String getDefaultSystemFontName();

  public static native int getDefaultSystemFontSize();

  public static native int getVerticalScreenResolution();

  public static native boolean supportsColorMatching();

  public static native String[] getPrinterProfileNames();

  public static native boolean isQuickTimeAvailable();

  public static native Pack showAudioSettingsDialog(Pack pack);

  public static native String showRemoteFileDialogN(String title, int flags, String path, String server, String user,
      String password);

  public static native String convertQuickSearchToComplexQuery1(String text, PictaraSession session,
      MultiCatalogCollection collection);

  public static native String convertQuickSearchToComplexQuery2(String text, GUID[] fields,
      MultiCatalogCollection collection);

  public static native String getPOSIXPath1(String path);
}
