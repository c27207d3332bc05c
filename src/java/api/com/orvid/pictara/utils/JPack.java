package com.orvid.pictara.utils;

/** The bytes of a {@link com.orvid.pictara.Pack}, with the most significant byte first. */
public final class JPack {
  private final byte[] coreData;

  public JPack(byte[] data) {
    coreData = data;
  }

  public byte[] getData() {
    return coreData;
  }
}
