package com.orvid.pictara;

/** Assets to go through, one after the other. */
public final class AssetEnumeration extends NativeObject {
  private AssetEnumeration(int peer) {
    super(peer);
  }

  @Override
  public native void finalizeNative();

  public native PictaraSession getPictaraSession();

  public native boolean hasMoreAssets();

  public native Asset nextAsset1();

  public native void close();
}
