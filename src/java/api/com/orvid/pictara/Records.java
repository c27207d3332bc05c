package com.orvid.pictara;

/** The records of a collection of one catalog. */
public final class Records extends NativeObject {
  private Records(int peer) {
    super(peer);
  }

  @Override
  public native void finalizeNative();

  public native PictaraSession getPictaraSession();

  public native int countRecords();

  public native Record addRecord(Record record);

  public native void copyAssetsTo(Asset asset);

  public native void exportRecordsToPath(String path, boolean utf8);

  public native void moveAssetsTo(Asset asset);

  public native Record getRecord(int index);

  public native Record getRecord1(String name);

  public Record getRecordByID(int id) {
    return new Record(openRecordByID(id), id);
  }

  private native int openRecordByID(int id);

  public native Record newRecord();

  public native void removeRecord(int index);

  public native void removeRecord1(int index, boolean withAsset);

  public native void removeRecordByName(String name);

  public native void removeRecordByName1(String name, boolean withAsset);

  public native void removeRecordByID(int id);

  public native void removeRecordByID1(int id, boolean withAsset);

  public native boolean isEqual(Records other);

  @Override
  public native int hashCode();

  public native Object getParent();

  @Override
  public boolean equals(Object other) {
    return this == other || other instanceof Records that && isEqual(that);
  }
}
