package com.orvid.pictara.activitymonitor;

import com.orvid.pictara.NativeObject;
import com.orvid.pictara.Server;
import com.orvid.pictara.utils.JPack;
import com.orvid.pictara.utils.Listeners;

/** How busy the catalogs of a server are, and who uses them. */
public final class ActivityMonitor extends NativeObject {
  /** What happens to it. Called one event after the other. */
  public interface Listener {
    default void activityChanged(float activity) {}
  }

  private static final Listeners<ActivityMonitor, Listener> LISTENERS = new Listeners<>();

  public ActivityMonitor(Server server) {
    super(0);
    initNative(server);
  }

  @Override
  public native void finalizeNative();

  public native boolean initNative(Server server);

  public native JPack[] getConnectedUsersN(int catalogID);

  public native float getCatalogActivityN(int catalogID);

  public native void disconnectUserN(int catalogID, String user, int seconds, String message);

  public native void disconnectUser1N(int catalogID, int connectionID, int seconds, String message);

  public native void registerActivityListenerN();

  public native void unregisterActivityListenerN();

  public native Server getServerN();

  public void addListener(Listener listener) {
    LISTENERS.add(this, listener, () -> registerActivityListenerN());
  }

  public void removeListener(Listener listener) {
    LISTENERS.remove(this, listener, () -> unregisterActivityListenerN());
  }

  private void fireActivityChanged(float activity) {
    LISTENERS.tell(this, listener -> listener.activityChanged(activity));
  }
}
