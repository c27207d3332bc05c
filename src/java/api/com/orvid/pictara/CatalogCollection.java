package com.orvid.pictara;

import com.orvid.pictara.utils.Listeners;

/** Found records of one catalog, in an order. */
public final class CatalogCollection extends NativeObject {
  /** What happens to it. Called one event after the other. */
  public interface Listener {
    default void catalogingEventAssetAdded(String name, int recordID) {}

    default void catalogingEventAssetUpdated(String name, int recordID) {}

    default void catalogingEventAssetIgnored(String name) {}

    default void catalogingEventAssetFailed(String name, String error) {}
  }

  private static final Listeners<CatalogCollection, Listener> LISTENERS = new Listeners<>();

  private CatalogCollection(int peer) {
    super(peer);
  }

  @Override
  public native void finalizeNative();

  public native PictaraSession getPictaraSession();

  /** The catalog closes with the last collection that shows it. Does nothing while this is part of another one. */
  public native void close();

  public native boolean containsRecordByID(int id);

  public native void addRecord(Record record);

  public native void addRecordByID(int id);

  public native int addRecordsByID(int[] ids);

  public native Catalog getCatalog1();

  public native void catalogAsset1(Asset asset, String handlingSet, String text, int flags);

  public native Categories getCategories();

  public native Categories getCategoryTree();

  public native Records getRecords();

  public native int find(String query, int mode);

  public native void findAll();

  public native void findAsset(Asset asset);

  public native void findAllCategories();

  public native int findCategories(String query, int mode);

  public native int findMatchingRecords(int[] categoryIDs, int mode);

  public native int findMatchingRecords1(int[] categoryIDs, int mode, int flags);

  public native int getID();

  public native void importCategories(String path);

  public native void importRecords(String path, String permissionTemplate);

  public native void moveRecord(int from, int to);

  public native void moveRecord1(String name, int to);

  public native void moveRecordByID(int recordID, int to);

  public native CatalogCollection cloneCatalogCollection();

  public native CatalogCollection newCatalogCollection(String name);

  public native CatalogCollection newCatalogCollectionAllRecords();

  public native void removeRecord(int index);

  public native void removeRecord1(String name);

  public native void removeRecordByID(int id);

  public native void removeCategory(int index);

  public native void removeCategory1(String name);

  public native void removeCategoryByID(int id);

  public native int getSortDirection();

  public native void setSortDirection(int sortDirection);

  public native String getSorting();

  public native void setSorting(String sorting);

  public native void setSorting1(int sorting);

  public native GUID getSortingByID();

  public native void setSortingByID(int sortingByID);

  public native void setSortingByID1(GUID id);

  /** For programs of version 5. What `openCollectionN` opens is saved by a `MultiCatalogCollection`. */
  public native void save1(String path);

  public native void registerForCatalogingProgress();

  public native void unregisterForCatalogingProgress();

  public native void removeAllRecords();

  public native boolean isEqual(CatalogCollection other);

  @Override
  public native int hashCode();

  public native Object getParent();

  public native Category getCatalogRootCategory();

  public native int[] findCategoryIDs1(String name, int flags);

  public native void catalogAssets1(Asset[] assets, String handlingSet, String text, int flags);

  @Override
  public boolean equals(Object other) {
    return this == other || other instanceof CatalogCollection that && isEqual(that);
  }

  public void addListener(Listener listener) {
    LISTENERS.add(this, listener, () -> registerForCatalogingProgress());
  }

  public void removeListener(Listener listener) {
    LISTENERS.remove(this, listener, () -> unregisterForCatalogingProgress());
  }

  private void fireCatalogingEventAssetAdded(String name, int recordID) {
    LISTENERS.tell(this, listener -> listener.catalogingEventAssetAdded(name, recordID));
  }

  private void fireCatalogingEventAssetUpdated(String name, int recordID) {
    LISTENERS.tell(this, listener -> listener.catalogingEventAssetUpdated(name, recordID));
  }

  private void fireCatalogingEventAssetIgnored(String name) {
    LISTENERS.tell(this, listener -> listener.catalogingEventAssetIgnored(name));
  }

  private void fireCatalogingEventAssetFailed(String name, String error) {
    LISTENERS.tell(this, listener -> listener.catalogingEventAssetFailed(name, error));
  }
}
