package com.orvid.pictara;

/** The fields of modules that are linked to a field of a catalog. */
public final class FieldList extends NativeObject {
  private FieldList(int peer) {
    super(peer);
  }

  @Override
  public native void finalizeNative();

  public native PictaraSession getPictaraSession();

  public native FieldListEntry addFieldListEntry(GUID module, GUID field, int index);

  public native FieldListEntry addFieldListEntry1(GUID module, GUID field);

  public native void addAllMatchingModuleFields();

  public native int countFieldListEntries();

  public native FieldListEntry getFieldListEntry(int index);

  public native void moveFieldListEntry(int from, int to);

  public native void removeFieldListEntry(int index);
}
