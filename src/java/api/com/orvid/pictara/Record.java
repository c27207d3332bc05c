package com.orvid.pictara;

/** A record of a catalog. */
public final class Record extends NativeObject {
  private final int id;

  Record(int peer, int id) {
    super(peer);
    this.id = id;
  }

  public int getID() {
    return id;
  }

  @Override
  public native void finalizeNative();

  public native PictaraSession getPictaraSession();

  public native AssetReference getAssetReference();

  public native void setAssetReference(AssetReference assetReference);

  public native Categories getCategories();

  public native void checkIn1(String user, String comment, String handlingSet, boolean keepCheckedOut);

  public native Asset checkOut(Asset asset);

  public native int getCollectionIndex();

  /** Makes another file of the asset in that folder. `docs/java.md` lists the converters and their options. */
  public native Asset convertAsset(Asset folder, String options, GUID converter);

  public native Asset copyAssetTo(Asset asset);

  public native void exportRecordToPath(String path, boolean utf8);

  public Fields getFields1() {
    return new Fields(openFields(), this);
  }

  private native int openFields();

  public native boolean getIsReadOnly();

  public native Asset moveAssetTo(Asset asset);

  public native void optimizeThumbnail();

  public native void rotateThumbnail(int degrees);

  /** Stores what was changed in its fields and its categories. Finds know of it from then on. */
  public native void save();

  public native void showLocation();

  public native void undoCheckOut();

  /** Reads the file again if it has changed, or `always`. Fails when it can't be read. */
  public native void update(boolean always, String handlingSet);

  public native void deleteRecord();

  public native void deleteRecord1(boolean withAsset);

  public native void updateAssetReference();

  public native boolean isEqual(Record other);

  @Override
  public native int hashCode();

  public native Object getParent();

  public native CatalogCollection getCatalogCollection();

  public native AssetEnumeration doActionNative(String action, Asset target);

  public native void rollback1(int version);

  public native void renameAsset1(String name, boolean makeUnique);

  @Override
  public boolean equals(Object other) {
    return this == other || other instanceof Record that && isEqual(that);
  }
}
