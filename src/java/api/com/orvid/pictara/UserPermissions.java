package com.orvid.pictara;

/**
 * A catalog's own list of roles. It is kept, but it grants and refuses nothing: what users may do with a served catalog
 * is up to the server's roles, which `AuthenticationManager` changes.
 */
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
