package com.orvid.pictara;

/** A kind of file that the program knows. */
public final class AssetFormat extends NativeObject {
  private AssetFormat(int peer) {
    super(peer);
  }

  @Override
  public native void finalizeNative();

  public native PictaraSession getPictaraSession();

  public native String getExtension();

  public native String getFileFormat();

  public native boolean getIsActive();

  public native void setIsActive(boolean isActive);

  public native String getName(int languageID);

  public native GUID getFilterClassUID();

  public native int getFormatIndexInFilter();
}
