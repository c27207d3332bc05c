package com.orvid.pictara;

import com.orvid.pictara.utils.JPack;

/** An open catalog. */
public final class Catalog extends NativeObject {
  private Catalog(int peer) {
    super(peer);
  }

  @Override
  public native void finalizeNative();

  public native PictaraSession getPictaraSession();

  public native boolean getAllowSharing();

  public native void setAllowSharing(boolean allowSharing);

  public native void backup(String path);

  public native Pack getCatalogReference();

  public native String getCatalogServer();

  public native Layout getCategoryLayout1();

  public native AssetReference getCentralAssetLocation();

  public native void setCentralAssetLocation(AssetReference assetReference);

  public native int getCentralAssetLocationUsage();

  public native void setCentralAssetLocationUsage(int centralAssetLocationUsage);

  public native void compress();

  public native void convertTo(String path, GUID format);

  public native String getFullName();

  public native int getID();

  public native boolean getIsReadOnly();

  public native boolean getIsRemoteCatalog();

  public native boolean getKeepCategoryNamesUnique();

  public native void setKeepCategoryNamesUnique(boolean keepCategoryNamesUnique);

  public native boolean getKeepDeleted();

  public native void setKeepDeleted(boolean keepDeleted);

  public native String getName();

  public native void setName(String name);

  public native int getNativeThumbnailSize();

  public native void setNativeThumbnailSize(int nativeThumbnailSize);

  public native CatalogCollection newEmptyCopy(String name, GUID id);

  public native CatalogCollection newEmptyCopy1(String name);

  public native boolean getPublishToWWW();

  public native void setPublishToWWW(boolean publishToWWW);

  public native void rebuild();

  public native Layout getRecordLayout1();

  public native int getRecordsDeleted();

  public native void recoverDeletedRecords();

  public native String sendMessage(String name, String argument1, String argument2);

  public native int getWriteMetadataToAssets();

  public native void setWriteMetadataToAssets(int writeMetadataToAssets);

  public native UserPermissions getUserPermissions();

  public native JPack getPropertiesPack();

  public native void setPropertiesPack(byte[] propertiesPack);

  public native boolean isEqual(Catalog other);

  @Override
  public native int hashCode();

  public native Object getParent();

  public native byte[] sendMessage1(String name, byte[] data);

  @Override
  public boolean equals(Object other) {
    return this == other || other instanceof Catalog that && isEqual(that);
  }
}
