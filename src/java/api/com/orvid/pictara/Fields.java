package com.orvid.pictara;

/** The fields of a record. */
public final class Fields extends NativeObject {
  private Fields(int peer) {
    super(peer);
  }

  Fields(int peer, Record owner) {
    super(peer, owner);
  }

  @Override
  public native void finalizeNative();

  public native PictaraSession getPictaraSession();

  public native int countFields();

  public native Field getField(int index);

  public native Field getField1(String name);

  public native Field getFieldByID(int id);

  public Field getFieldByID1(GUID id) {
    return new Field(openFieldByID(id), this);
  }

  private native int openFieldByID(GUID id);

  public native boolean isEqual(Fields other);

  @Override
  public native int hashCode();

  public native Object getParent();

  @Override
  public boolean equals(Object other) {
    return this == other || other instanceof Fields that && isEqual(that);
  }
}
