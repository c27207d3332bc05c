package com.orvid.pictara;

/** The fields of a layout. */
public final class FieldDefinitions extends NativeObject {
  private FieldDefinitions(int peer) {
    super(peer);
  }

  @Override
  public native void finalizeNative();

  public native PictaraSession getPictaraSession();

  public native int countFieldDefinitions();

  public native FieldDefinition getFieldDefinition(int index);

  public native FieldDefinition getFieldDefinition1(String name);

  public native FieldDefinition getFieldDefinitionByID(int id);

  public native FieldDefinition getFieldDefinitionByID1(GUID id);

  public native void removeFieldDefinition(int index);

  public native void removeFieldDefinition1(String name);

  public native void removeFieldDefinitionByID(int id);

  public native void removeFieldDefinitionByID1(GUID id);

  public native void addFieldDefinition(GUID id, int type, String name);

  public native void addFieldDefinition1(GUID id, int type, String name, StringEnumList strings);

  public native boolean isEqual(FieldDefinitions other);

  @Override
  public native int hashCode();

  public native Object getParent();

  @Override
  public boolean equals(Object other) {
    return this == other || other instanceof FieldDefinitions that && isEqual(that);
  }
}
