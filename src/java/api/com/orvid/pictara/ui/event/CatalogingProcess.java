package com.orvid.pictara.ui.event;

import com.orvid.pictara.CatalogCollection;
import com.orvid.pictara.utils.Listeners;

/** A run that catalogs files into a collection window. */
public final class CatalogingProcess {
  /** What happens to the files. Called on the thread of the extensions, one event after the other. */
  public interface Listener {
    default void assetAdded(CatalogCollection collection, String path, int recordID) {}

    default void assetUpdated(CatalogCollection collection, String path, int recordID) {}

    default void assetIgnored(CatalogCollection collection, String path) {}

    default void assetFailed(CatalogCollection collection, String path, String error) {}
  }

  private final Listeners<CatalogingProcess, Listener> listeners = new Listeners<>();

  public void addListener(Listener listener) {
    listeners.add(this, listener);
  }

  public void removeListener(Listener listener) {
    listeners.remove(this, listener);
  }

  private void fireAssetAdded(CatalogCollection collection, String path, int recordID) {
    listeners.tell(this, listener -> listener.assetAdded(collection, path, recordID));
  }

  private void fireAssetUpdated(CatalogCollection collection, String path, int recordID) {
    listeners.tell(this, listener -> listener.assetUpdated(collection, path, recordID));
  }

  private void fireAssetIgnored(CatalogCollection collection, String path) {
    listeners.tell(this, listener -> listener.assetIgnored(collection, path));
  }

  private void fireAssetFailed(CatalogCollection collection, String path, String error) {
    listeners.tell(this, listener -> listener.assetFailed(collection, path, error));
  }
}
