package com.orvid.pictara;

import com.orvid.pictara.utils.JPack;
import com.orvid.pictara.utils.Listeners;
import java.util.Map;

/** Found records of several catalogs, in one order. */
public final class MultiCatalogCollection extends NativeObject {
  /** What happens to it. Called one event after the other. */
  public interface Listener {
    /** Also when its server has gone. */
    default void catalogClosed(int catalogID) {}

    default void recordAdded(int catalogID, int recordID) {}

    default void recordModified(int catalogID, int recordID) {}

    default void recordDeleted(int catalogID, int recordID) {}

    default void collectionChanged(int change) {}
  }

  private static final Listeners<MultiCatalogCollection, Listener> LISTENERS = new Listeners<>();

  private MultiCatalogCollection(int peer) {
    super(peer);
  }

  @Override
  public native void finalizeNative();

  public native PictaraSession getPictaraSession();

  public native int countCatalogs();

  public native Catalog getCatalog(int index);

  public native int countRecords();

  public native Record getRecord(int index);

  public native Record getRecord1(int catalogID, int recordID);

  public native boolean containsRecordByID(int catalogID, int recordID);

  public native int indexOf(Record record);

  public native void addRecord(int catalogID, int recordID);

  public native void removeRecord(int catalogID, int recordID);

  public native int getRecordCatalogID(int index);

  public native void addCatalogCollection(CatalogCollection collection);

  public native CatalogCollection getCatalogCollection(int catalogIndex);

  public native CatalogCollection getCatalogCollectionByCatalogID(int catalogID);

  public native Records getRecordsByCatalogID(int catalogID);

  public native Records getRecords(int catalogIndex);

  public native int[] getCatalogIDs();

  public native String[] getCatalogNames();

  public native int getID();

  public native boolean isEqual(MultiCatalogCollection other);

  @Override
  public native int hashCode();

  public native Object getParent();

  public native Server getServer();

  public native void setSorting(GUID id);

  public native GUID getSorting();

  public native void setPreferredSorting(GUID id);

  public native void setSortDirection(int sortDirection);

  public native int getSortDirection();

  public native void setPreferredSortDirection(int preferredSortDirection);

  public native int find(String query, int mode);

  public native void findAll();

  public native int findMatchingRecords(Map<Integer, int[]> categoryIDs, int mode);

  public native int findMatchingRecords2(Map<Integer, int[]> categoryIDs, int mode, int flags);

  public native int findCategories(String query, int mode);

  public native void findAllCategories();

  public native void removeCatalogCollection(CatalogCollection collection);

  public native void removeCatalogCollectionByCatalogID(int catalogID);

  public native void removeAllRecords();

  /** Closes its catalogs too, unless another collection shows them. */
  public native void close();

  public native void registerCollectionListener();

  public native void unregisterCollectionListener();

  public native void registerCatalogListener();

  public native void unregisterCatalogListener();

  public native void exportRecordsToPath(String path, boolean utf8);

  public native void importRecordsFromPath(int catalogID, String path, String permissionTemplate);

  /** Writes UTF-8, or the older 8-bit text. */
  public native void exportCategoriesToPath(String path, boolean eightBit);

  public native void importCategoriesFromPath(int catalogID, String path);

  public native MultiCatalogCollection cloneMultiCatalogCollection();

  public native boolean isSortedByField1();

  public native void saveN(String path);

  public native void moveRecord1(int from, int to);

  public native void moveRecord2(Record record, int to);

  public native JPack getRecordFieldValues1(GUID[] fields);

  public native void removeRecords1(int[] ids);

  public native int getRecordID(int index);

  public native AssetEnumeration doActionNative(String action, Asset target);

  public native int getRecordsTotalCount1();

  public native void applyRecordFilter1(MultiCatalogCollection collection, int[] ids, String text);

  /** Answers the former filter, which stays in force when the new one is refused. */
  public native String setRecordLiveFilter1(String recordLiveFilter);

  @Override
  public boolean equals(Object other) {
    return this == other || other instanceof MultiCatalogCollection that && isEqual(that);
  }

  public void addListener(Listener listener) {
    LISTENERS.add(this, listener, () -> registerListeners());
  }

  public void removeListener(Listener listener) {
    LISTENERS.remove(this, listener, () -> unregisterListeners());
  }

  private void fireCatalogClosed(int catalogID) {
    LISTENERS.tell(this, listener -> listener.catalogClosed(catalogID));
  }

  private void fireRecordAdded(int catalogID, int recordID) {
    LISTENERS.tell(this, listener -> listener.recordAdded(catalogID, recordID));
  }

  private void fireRecordModified(int catalogID, int recordID) {
    LISTENERS.tell(this, listener -> listener.recordModified(catalogID, recordID));
  }

  private void fireRecordDeleted(int catalogID, int recordID) {
    LISTENERS.tell(this, listener -> listener.recordDeleted(catalogID, recordID));
  }

  private void fireCollectionChanged(int change) {
    LISTENERS.tell(this, listener -> listener.collectionChanged(change));
  }

  private void registerListeners() {
    registerCollectionListener();
    registerCatalogListener();
  }

  private void unregisterListeners() {
    unregisterCollectionListener();
    unregisterCatalogListener();
  }

}
