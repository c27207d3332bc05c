package com.orvid.pictara;

/** A tree of typed values: a record of items by key, a list of items, or a single value. */
public final class Pack extends NativeObject {
  private Pack(int peer) {
    super(peer);
  }

  /** From the bytes of a pack in either byte order. Null gives a pack without a value. */
  public Pack(byte[] data) {
    super(0);
    initNativeFromData(data);
  }

  /** From the XML form of a pack. */
  public Pack(String xml) {
    super(0);
    initNativeFromString(xml);
  }

  @Override
  public native void finalizeNative();

  public native void initNativeFromData(byte[] data);

  public native void initNativeFromString(String xml);

  public native void initializeFromData(byte[] data);

  public native void initializeAsRecord();

  public native void initializeAsList();

  public native int getDataSize();

  public native byte[] getData(int byteOrder);

  public native int getType();

  public native int getSize();

  public native int countItems();

  public native int getItemTypeAt(int index);

  public native int getItemSizeAt(int index);

  public native byte[] getItemDataAt(int index, int type);

  public native Pack getPackageAt(int index);

  public native boolean getBooleanAt(int index);

  public native byte getByteAt(int index);

  public native short getShortAt(int index);

  public native int getIntAt(int index);

  public native long getLongAt(int index);

  public native GUID getGuidAt(int index);

  public native double getDoubleAt(int index);

  public native String getStringAt(int index);

  public native void deleteItemAt(int index);

  public native void putItemDataAt(int type, byte[] data, int index);

  public native void putPackageAt(Pack value, int index);

  public native void putBooleanAt(boolean value, int index);

  public native void putByteAt(byte value, int index);

  public native void putShortAt(short value, int index);

  public native void putIntAt(int value, int index);

  public native void putLongAt(long value, int index);

  public native void putGUIDAt(GUID value, int index);

  public native void putDoubleAt(double value, int index);

  public native void putStringAt(String value, int index);

  public native int getIndKey(int index);

  public native boolean hasItem(int key);

  public native int getItemSize(int key);

  public native int getItemType(int key);

  public native byte[] getItemData(int key, int type);

  public native Pack getPackage(int key);

  public native boolean getBoolean(int key);

  public native byte getByte(int key);

  public native short getShort(int key);

  public native int getInt(int key);

  public native int[] getIntArray(int key);

  public native long getLong(int key);

  public native GUID getGUID(int key);

  public native double getDouble(int key);

  public native String getString(int key);

  public native void deleteItem(int key);

  public native void putItemData(int key, int type, byte[] data);

  public native void putPackage(int key, Pack value);

  public native void putBoolean(int key, boolean value);

  public native void putByte(int key, byte value);

  public native void putShort(int key, short value);

  public native void putInt(int key, int value);

  public native void putLong(int key, long value);

  public native void putGUID(int key, GUID value);

  public native void putDouble(int key, double value);

  public native void putString(int key, String value);

  public native void putIntArray(int key, int[] values);

  public native void swap(boolean toMachineOrder);

  @Override
  public native String toString();
}
