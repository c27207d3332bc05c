package com.orvid.pictara.modules;

import com.orvid.pictara.GUID;
import com.orvid.pictara.NativeObject;
import com.orvid.pictara.PictaraSession;

/** The modules of one kind. */
public final class NativeModules extends NativeObject {
  private NativeModules(int peer) {
    super(peer);
  }

  @Override
  public native void finalizeNative();

  public native PictaraSession getPictaraSession();

  public native int countNativeModules();

  public native NativeModule getNativeModule(int index);

  public native NativeModule getNativeModuleByID(GUID id);
}
