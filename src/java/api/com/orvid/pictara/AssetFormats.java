package com.orvid.pictara;

/** The kinds of file that the program knows. */
public final class AssetFormats extends NativeObject {
  private AssetFormats(int peer) {
    super(peer);
  }

  @Override
  public native void finalizeNative();

  public native PictaraSession getPictaraSession();

  public native int countAssetFormats();

  public native AssetFormat getAssetFormat(int index);

  public native AssetFormat getAssetFormat1(String name);

  public native void moveAssetFormat(int from, int to);
}
