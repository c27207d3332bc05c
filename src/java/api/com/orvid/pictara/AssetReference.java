package com.orvid.pictara;

/** Where an asset is found again: a name for each storage that leads to it. */
public final class AssetReference extends NativeObject {
  private AssetReference(int peer) {
    super(peer);
  }

  public AssetReference(PictaraSession session, String reference, String handlingSet) {
    super(0);
    initNativeFromString(session, reference, handlingSet);
  }

  public AssetReference(PictaraSession session, Asset asset, String handlingSet) {
    super(0);
    initNativeFromAsset(session, asset, handlingSet);
  }

  public native void initNativeFromString(PictaraSession session, String reference, String handlingSet);

  public native void initNativeFromAsset(PictaraSession session, Asset asset, String handlingSet);

  @Override
  public native void finalizeNative();

  public native PictaraSession getPictaraSession();

  public native int countParts();

  public native AssetReferencePart getPart(int index);

  public native AssetReferencePart getPartByName(String name);

  public native AssetReferencePart getPartByAssetStorageUID(GUID id);

  public native String getAsXML();

  public native Asset getAsset(boolean transfer, Catalog catalog);

  public native byte[] getData();

  public native boolean isEqual(AssetReference other);

  @Override
  public native int hashCode();

  public native Object getParent();

  @Override
  public boolean equals(Object other) {
    return this == other || other instanceof AssetReference that && isEqual(that);
  }
}
