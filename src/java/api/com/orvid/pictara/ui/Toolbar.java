package com.orvid.pictara.ui;

import com.orvid.pictara.NativeObject;

/** The tool bar of the program. */
public final class Toolbar extends NativeObject {
  private Toolbar(int peer) {
    super(peer);
  }

  @Override
  public native void finalizeNative();

  public native int countButtons();

  public native ToolbarButton getButton(int index);

  public native ToolbarButton getButtonByID(int id);

  public native void addButton(int index, ToolbarButton button);

  public native void removeButtonAt(int index);

  public native void addSeparator(int index);

  public native boolean isEqual(Toolbar other);

  @Override
  public native int hashCode();

  public native Object getParent();

  @Override
  public boolean equals(Object other) {
    return this == other || other instanceof Toolbar that && isEqual(that);
  }
}
