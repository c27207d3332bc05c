package com.orvid.pictara;

/** A named group of users of a catalog. */
public final class Group extends NativeObject {
  private Group(int peer) {
    super(peer);
  }

  @Override
  public native void finalizeNative();

  public native PictaraSession getPictaraSession();

  public native int getID();

  public native String getName();

  public native void setName(String name);
}
