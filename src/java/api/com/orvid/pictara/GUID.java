package com.orvid.pictara;

import java.util.Arrays;
import java.util.UUID;

/** A unique identifier, such as that of a field. */
public final class GUID {
  private long m_data1;
  private int m_data2;
  private int m_data3;
  private byte[] m_data4 = new byte[8];

  /** A new one. */
  public GUID() {
    initNative();
  }

  /** From a text such as "{AF4B2E0C-5F6A-11D2-8F20-0000C0E166DC}", with or without the braces. */
  public GUID(String text) {
    UUID id = UUID.fromString(text.startsWith("{") && text.endsWith("}") ? text.substring(1, text.length() - 1) : text);
    m_data1 = id.getMostSignificantBits() >>> 32;
    m_data2 = (int) (id.getMostSignificantBits() >>> 16) & 0xFFFF;
    m_data3 = (int) id.getMostSignificantBits() & 0xFFFF;
    for (int i = 0; i < 8; ++i) m_data4[i] = (byte) (id.getLeastSignificantBits() >>> (56 - 8 * i));
  }

  private GUID(long data1, int data2, int data3, int b0, int b1, int b2, int b3, int b4, int b5, int b6, int b7) {
    m_data1 = data1;
    m_data2 = data2;
    m_data3 = data3;
    m_data4 = new byte[] {(byte) b0, (byte) b1, (byte) b2, (byte) b3, (byte) b4, (byte) b5, (byte) b6, (byte) b7};
  }

  public native void initNative();

  @Override
  public boolean equals(Object other) {
    return other instanceof GUID that
        && m_data1 == that.m_data1
        && m_data2 == that.m_data2
        && m_data3 == that.m_data3
        && Arrays.equals(m_data4, that.m_data4);
  }

  @Override
  public int hashCode() {
    return Long.hashCode(m_data1) ^ (m_data2 << 16 | m_data3) ^ Arrays.hashCode(m_data4);
  }

  @Override
  public String toString() {
    StringBuilder text = new StringBuilder(String.format("{%08X-%04X-%04X-", m_data1, m_data2, m_data3));
    for (int i = 0; i < 8; ++i) text.append(String.format(i == 2 ? "-%02X" : "%02X", m_data4[i]));
    return text.append('}').toString();
  }
}
