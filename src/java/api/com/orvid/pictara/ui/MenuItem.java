package com.orvid.pictara.ui;

import com.orvid.pictara.NativeObject;
import com.orvid.pictara.utils.Listeners;

/** An entry of a menu. With a listener, it is the extension and not the program that answers a choice. */
public final class MenuItem extends NativeObject {
  /** What happens to it. Called on the thread of the extensions, one event after the other. */
  public interface Listener {
    default void handleAction() {}
  }

  private static final Listeners<MenuItem, Listener> LISTENERS = new Listeners<>();

  private MenuItem(int peer) {
    super(peer);
  }

  public MenuItem(String name) {
    super(0);
    initNative(name);
  }

  /** A separator. */
  public MenuItem() {
    super(0);
    initNativeSep();
  }

  public native void initNative(String name);

  public native void initNativeSep();

  @Override
  public native void finalizeNative();

  public native Menu getMenu();

  public native Menu getSubMenu();

  public native void defaultActionHandler();

  public native String getName();

  public native void setName(String name);

  public native int getCommand();

  public native void setEnabled(boolean enabled);

  public native String getActionCommand();

  public native void setActionCommand(String actionCommand);

  public native boolean isEnabled();

  public native void useCustomActionHandler(boolean on);

  public native boolean isSeparator();

  public native boolean hasSubMenu();

  public native boolean isEqual(MenuItem other);

  @Override
  public native int hashCode();

  public native Object getParent();

  public native char getShortcut();

  public native int getShortcutModifier();

  /** The modifiers are a sum of 1 for Shift, 2 for Alt and 4 for Ctrl. */
  public native void setShortcut(char key, int modifiers);

  @Override
  public boolean equals(Object other) {
    return this == other || other instanceof MenuItem that && isEqual(that);
  }

  public void addListener(Listener listener) {
    LISTENERS.add(this, listener, () -> useCustomActionHandler(true));
  }

  public void removeListener(Listener listener) {
    LISTENERS.remove(this, listener, () -> useCustomActionHandler(false));
  }

  private void fireHandleAction() {
    LISTENERS.tell(this, listener -> listener.handleAction());
  }
}
