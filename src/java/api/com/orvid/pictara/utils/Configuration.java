package com.orvid.pictara.utils;

/** Settings of the current user. */
public final class Configuration {
  private Configuration() {}

  public static native String getStringValue1(String key);

  public static native int getIntegerValue1(String key);

  public static native boolean getBooleanValue1(String key);
}
