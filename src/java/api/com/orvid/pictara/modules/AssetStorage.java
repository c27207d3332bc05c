package com.orvid.pictara.modules;

import com.orvid.pictara.GUID;
import com.orvid.pictara.NativeObject;
import com.orvid.pictara.PictaraSession;

/** A module that reaches assets of one kind of storage. */
public final class AssetStorage extends NativeObject {
  private AssetStorage(int peer) {
    super(peer);
  }

  @Override
  public native void finalizeNative();

  public native PictaraSession getPictaraSession();

  public native boolean getActive();

  public native void setActive(boolean active);

  public native GUID getAssetStorageUID();

  public native String getName(int index);
}
