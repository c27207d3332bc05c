package com.orvid.pictara.ui;

import com.orvid.pictara.NativeObject;

/** A menu of the program, or one to add to it. */
public final class Menu extends NativeObject {
  private Menu(int peer) {
    super(peer);
  }

  public Menu(String name) {
    super(0);
    initNative(name);
  }

  public native void initNative(String name);

  @Override
  public native void finalizeNative();

  public native int countMenuItems();

  public native MenuItem getMenuItem(int index);

  public native MenuItem getMenuItem1(String name);

  public native MenuItem getMenuItemByID(int id);

  public native String getName();

  public native void setName(String name);

  public native int getID();

  public native void addMenuItem(int index, MenuItem item);

  public native void removeMenuItem(MenuItem menuItem);

  public native void removeMenuItemAt(int index);

  public native void removeMenuItemByID(int id);

  public native void setEnabled(boolean enabled);

  public native boolean isEnabled();

  public native void addSeparator(int index);

  public native void addSubMenu(int index, Menu menu);

  public native boolean isEqual(Menu other);

  @Override
  public native int hashCode();

  public native Object getParent();

  public native MenuItem findMenuItem(int command);

  public native void menuCreatedOver();

  @Override
  public boolean equals(Object other) {
    return this == other || other instanceof Menu that && isEqual(that);
  }
}
