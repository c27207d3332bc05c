package com.orvid.pictara;

/** One step of an asset reference. */
public final class AssetReferencePart extends NativeObject {
  private AssetReferencePart(int peer) {
    super(peer);
  }

  @Override
  public native void finalizeNative();

  public native PictaraSession getPictaraSession();

  public native GUID getAssetStorageUID();

  public native byte[] getBinaryData();

  public native void setBinaryData(byte[] binaryData);

  public native int getLevel();

  public native String getName();

  public native String getDisplayString();
}
