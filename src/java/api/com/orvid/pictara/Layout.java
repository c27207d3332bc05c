package com.orvid.pictara;

/** The layout of records or categories: their fields and string lists. */
public final class Layout extends NativeObject {
  private Layout(int peer) {
    super(peer);
  }

  @Override
  public native void finalizeNative();

  public native PictaraSession getPictaraSession();

  public native StringEnumList createStringEnumList(String name);

  public native void removeStringEnumList(String name);

  public native FieldDefinitions getFieldDefinitions1();

  public native GUID createNewFieldUID();

  public native FieldList getAvailableFields();

  public native boolean isEqual(Layout other);

  @Override
  public native int hashCode();

  public native Object getParent();

  @Override
  public boolean equals(Object other) {
    return this == other || other instanceof Layout that && isEqual(that);
  }
}
