package com.orvid.pictara.ui;

import com.orvid.pictara.NativeObject;
import com.orvid.pictara.Pack;
import com.orvid.pictara.utils.Listeners;

/** A button of the tool bar. With a listener, it is the extension and not the program that answers a click. */
public final class ToolbarButton extends NativeObject {
  /** What happens to it. Called on the thread of the extensions, one event after the other. */
  public interface Listener {
    default void handleAction() {}
  }

  private static final Listeners<ToolbarButton, Listener> LISTENERS = new Listeners<>();

  private ToolbarButton(int peer) {
    super(peer);
  }

  public ToolbarButton(Pack pixmap) {
    super(0);
    initNative(pixmap);
  }

  public native void initNative(Pack pixmap);

  @Override
  public native void finalizeNative();

  public native int getCommand();

  public native boolean isSeparator();

  public native boolean isText();

  public native Pack getPixmapPack(int state);

  public native void setPixmapPack(int state, Pack pixmap);

  public native void setEnabled(boolean enabled);

  public native boolean isEnabled();

  public native String getActionCommand();

  public native void setActionCommand(String actionCommand);

  public native void defaultActionHandler();

  public native void useCustomActionHandler(boolean on);

  public native boolean isEqual(ToolbarButton other);

  @Override
  public native int hashCode();

  public native Object getParent();

  public native String getTooltip();

  public native void setTooltip(String tooltip);

  public native String getText();

  @Override
  public boolean equals(Object other) {
    return this == other || other instanceof ToolbarButton that && isEqual(that);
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
