package com.orvid.pictara;

/** The groups in a catalog's own list of users, which grant and refuse nothing. See `UserPermissions`. */
public final class Groups extends NativeObject {
  private Groups(int peer) {
    super(peer);
  }

  @Override
  public native void finalizeNative();

  public native PictaraSession getPictaraSession();

  public native int countGroups();

  public native Group getGroup(int index);

  public native Group getGroup1(String name);

  public native Group getGroupByID(int id);

  public native void removeGroupByID(int id);

  public native void removeGroup(int index);

  public native void removeGroup1(String name);

  public native Group addGroup(String name);
}
