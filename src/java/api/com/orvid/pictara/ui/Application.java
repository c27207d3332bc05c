package com.orvid.pictara.ui;

import com.orvid.pictara.CatalogCollection;
import com.orvid.pictara.NativeObject;
import com.orvid.pictara.Server;
import com.orvid.pictara.ui.event.CatalogingProcess;
import com.orvid.pictara.utils.Listeners;
import java.util.Map;
import java.util.concurrent.ConcurrentHashMap;

/** The running program: its menus, tool bar and collection windows, and what happens in them. */
public final class Application extends NativeObject {
  /** What happens in the program. Called on the thread of the extensions, one event after the other. */
  public interface Listener {
    default void catalogingStarted(CatalogingProcess process, CatalogCollection collection) {}

    default void catalogingFinished(CatalogingProcess process) {}

    /** A context menu is about to open. It waits half a second for what listeners add to it. */
    default void contextMenuCreated(
        RecordCollection records, CategoryCollection categories, Menu menu, boolean forSelection) {}

    default void contextMenuDeleted(
        RecordCollection records, CategoryCollection categories, Menu menu, boolean forSelection) {}

    default void catalogOpened(int catalogID, RecordCollection collection) {}

    /** A catalog leaves its window once all listeners have returned. */
    default void catalogClosed(int catalogID, RecordCollection collection, boolean flag) {}

    default void frontCollectionChanged() {}

    default void recordSelectionChanged(RecordCollection collection) {}

    default void categorySelectionChanged(CategoryCollection collection) {}
  }

  private static volatile Application instance;

  private final Listeners<Application, Listener> listeners = new Listeners<>();
  /** By the thread that catalogs. */
  private final Map<Integer, CatalogingProcess> processes = new ConcurrentHashMap<>();

  private Application(int peer) {
    super(peer);
  }

  private static void initialize(int peer) {
    instance = new Application(peer);
  }

  /** Null in a Java program of its own. */
  public static Application getInstance() {
    return instance;
  }

  public void addListener(Listener listener) {
    listeners.add(this, listener, () -> reportEvents(true));
  }

  public void removeListener(Listener listener) {
    listeners.remove(this, listener, () -> reportEvents(false));
  }

  private void reportEvents(boolean on) {
    useCustomCatalogingListener(on);
    useCustomContextMenuListenerN(on);
    useCustomCatalogListenerN(on);
    useCustomFrontCollectionListenerN(on);
    useCustomRecordSelectionListenerN(on);
    useCustomCategorySelectionListenerN(on);
  }

  @Override
  public native void finalizeNative();

  public native MenuBar getMenuBar1();

  public native Toolbar getToolbar1();

  public native RecordCollection getCurrentRecordCollection();

  public native RecordCollections getRecordCollections1();

  @Override
  public native int hashCode();

  public native void useCustomCatalogingListener(boolean on);

  public native RecordCollection newRecordCollection(String path);

  public native RecordCollection newRecordCollection1(Server server, CatalogCollection collection);

  public native void showHelp1(String topic, String environment);

  public native void quit();

  public native RecordCollection openCollectionN(String path);

  public native void setModal1(boolean modal);

  public native void catalogClosedOver(int catalogID, RecordCollection collection);

  public native void printOrPreviewPrintSet1(String printSet, boolean preview, boolean selectedOnly);

  public native void useCustomContextMenuListenerN(boolean on);

  public native void useCustomCatalogListenerN(boolean on);

  public native void useCustomFrontCollectionListenerN(boolean on);

  public native void useCustomRecordSelectionListenerN(boolean on);

  public native void useCustomCategorySelectionListenerN(boolean on);

  private CatalogingProcess getCatalogingProcess(int thread) {
    return processes.get(thread);
  }

  private void fireCatalogingStarted(int thread, CatalogCollection collection) {
    CatalogingProcess process = new CatalogingProcess();
    processes.put(thread, process);
    listeners.tell(this, listener -> listener.catalogingStarted(process, collection));
  }

  private void fireCatalogingFinished(int thread) {
    CatalogingProcess process = processes.remove(thread);
    if (process != null) listeners.tell(this, listener -> listener.catalogingFinished(process));
  }

  private void fireContextMenuCreated(
      RecordCollection records, CategoryCollection categories, Menu menu, boolean forSelection) {
    listeners.tell(this, listener -> listener.contextMenuCreated(records, categories, menu, forSelection));
    menu.menuCreatedOver();
  }

  private void fireContextMenuDeleted(
      RecordCollection records, CategoryCollection categories, Menu menu, boolean forSelection) {
    listeners.tell(this, listener -> listener.contextMenuDeleted(records, categories, menu, forSelection));
  }

  private void fireCatalogOpened(int catalogID, RecordCollection collection) {
    listeners.tell(this, listener -> listener.catalogOpened(catalogID, collection));
  }

  private void fireCatalogClosed(int catalogID, RecordCollection collection, boolean flag) {
    listeners.tell(this, listener -> listener.catalogClosed(catalogID, collection, flag));
    catalogClosedOver(catalogID, collection);
  }

  private void fireFrontCollectionChanged() {
    listeners.tell(this, Listener::frontCollectionChanged);
  }

  private void fireRecordSelectionChanged(RecordCollection collection) {
    listeners.tell(this, listener -> listener.recordSelectionChanged(collection));
  }

  private void fireCategorySelectionChanged(CategoryCollection collection) {
    listeners.tell(this, listener -> listener.categorySelectionChanged(collection));
  }

}
