package com.orvid.pictara.modules;

import com.orvid.pictara.GUID;
import com.orvid.pictara.NativeObject;
import com.orvid.pictara.PictaraSession;

/** The modules that reach assets. */
public final class AssetStorages extends NativeObject {
  private AssetStorages(int peer) {
    super(peer);
  }

  @Override
  public native void finalizeNative();

  public native PictaraSession getPictaraSession();

  public native int countAssetStorages();

  public native AssetStorage getAssetStorage(int index);

  public native AssetStorage getAssetStorageByID(GUID id);
}
