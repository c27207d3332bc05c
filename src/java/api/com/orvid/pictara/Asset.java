package com.orvid.pictara;

import java.io.InputStream;
import java.util.Date;

/** A file or folder, wherever it is stored. */
public final class Asset extends NativeObject {
  private Asset(int peer) {
    super(peer);
  }

  public Asset(PictaraSession session, String reference, String handlingSet) {
    super(0);
    initNativeFromString(session, reference, handlingSet);
  }

  public native void initNativeFromString(PictaraSession session, String reference, String handlingSet);

  @Override
  public native void finalizeNative();

  public native PictaraSession getPictaraSession();

  public native String getAsFilePath();

  public native String getFileNameExtension();

  public native String getMacFileType();

  public native String getMacFileCreator();

  public native String getNameInContainer();

  public native Date getCreationDate();

  public native Date getModificationDate();

  public native Asset getContainer();

  public native InputDataStream openInputDataStream();

  public native InputDataStream openInputRsrcStream();

  public native OutputDataStream openOutputDataStream();

  public native OutputDataStream openOutputRsrcStream();

  public native Asset createSubAsset(String name, String extension, String type, String creator, Date created,
      Date modified, InputStream data, InputStream resources);

  public native Asset createSubAssetFromAsset(Asset asset);

  public native AssetEnumeration getSubAssets();

  public native Asset getSubAsset(String name);

  public native void deleteAsset();

  public native boolean hasDataStream();

  public native void copyFrom(Asset asset);

  /** As `Record.convertAsset`. */
  public native Asset convert(Asset destination, String parameters, GUID converter);

  public native Asset redirect(String conversion, GUID converter);

  public native int[] getVersionNumbers();

  public native int useVersion(int version);

  public native Date getCheckinDate();

  public native String getCheckinUser();

  public native String getCheckinComment();

  public native void close();

  public native boolean isEqual(Asset other);

  @Override
  public native int hashCode();

  public native Object getParent();

  public native String getOriginalName1();

  public native void rename1(String name, boolean makeUnique);

  public native void setCheckinComment1(String checkinComment);

  public native byte[] getCheckinThumbnail1();

  @Override
  public boolean equals(Object other) {
    return this == other || other instanceof Asset that && isEqual(that);
  }
}
