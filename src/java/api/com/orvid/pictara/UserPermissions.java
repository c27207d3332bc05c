package com.orvid.pictara;

/** The roles of a catalog. */
public final class UserPermissions extends NativeObject {
  private UserPermissions(int peer) {
    super(peer);
  }

  @Override
  public native void finalizeNative();

  public native PictaraSession getPictaraSession();

  public native int countUserPermissions();

  public native UserPermission getUserPermission(int index);

  public native UserPermission getUserPermission1(String name);

  public native void removeUserPermission(int index);

  public native void removeUserPermission1(String name);

  public native UserPermission addUserPermission(String name);
}
