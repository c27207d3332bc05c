package com.orvid.pictara;

/** A field of a record, with its values. */
public final class Field extends NativeObject {
  private Field(int peer) {
    super(peer);
  }

  Field(int peer, Fields owner) {
    super(peer, owner);
  }

  @Override
  public native void finalizeNative();

  public native PictaraSession getPictaraSession();

  public native GUID getFieldUID();

  /** Also true for "Categories", which only `Record.getCategories` reads: `getValue` fails for that field. */
  public native boolean getHasValue();

  public native void clearValue();

  /**
   * In the form of the field's type: a String, Boolean, Integer, Double, Date, Long or byte[]; for a string list the ID
   * of its entry, an int[] of several, or null. Fails when `getHasValue` says that there is none.
   */
  public native Object getValue();

  public native void setValue(Object other);

  public native boolean isEqual(Field other);

  @Override
  public native int hashCode();

  public native Object getParent();

  public native FieldDefinition getFieldDefinition1();

  @Override
  public boolean equals(Object other) {
    return this == other || other instanceof Field that && isEqual(that);
  }
}
