package com.orvid.pictara.ui;

import com.orvid.pictara.NativeObject;

/** The menu bar of the program. */
public final class MenuBar extends NativeObject {
  private MenuBar(int peer) {
    super(peer);
  }

  @Override
  public native void finalizeNative();

  public native int countMenus();

  public native Menu getMenu(int index);

  public native Menu getMenu1(String name);

  public native Menu getMenuByID(int id);

  public native void addMenu(int index, Menu menu);

  public native void removeMenu(Menu menu);

  public native void removeMenuAt(int index);

  public native void removeMenuByID(int id);

  public native boolean isEqual(MenuBar other);

  @Override
  public native int hashCode();

  public native Object getParent();

  public native Menu findMenu(int command);

  public native MenuItem findMenuItem(int command);

  @Override
  public boolean equals(Object other) {
    return this == other || other instanceof MenuBar that && isEqual(that);
  }
}
