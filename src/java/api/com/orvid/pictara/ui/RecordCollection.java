package com.orvid.pictara.ui;

import com.orvid.pictara.Catalog;
import com.orvid.pictara.CatalogCollection;
import com.orvid.pictara.GUID;
import com.orvid.pictara.MultiCatalogCollection;
import com.orvid.pictara.NativeObject;
import com.orvid.pictara.Pack;
import com.orvid.pictara.PictaraSession;
import com.orvid.pictara.Record;
import com.orvid.pictara.Records;
import com.orvid.pictara.Server;
import com.orvid.pictara.utils.Listeners;

/** The records that a collection window shows. */
public final class RecordCollection extends NativeObject {
  /** What happens to it. Called on the thread of the extensions, one event after the other. */
  public interface Listener {
    default void recordAdded(int recordID, int catalogID) {}

    default void recordModified(int recordID, int catalogID) {}

    default void recordDeleted(int recordID, int catalogID) {}

    default void selectionChanged() {}

    default void thumbnailClicked(int recordID) {}

    /** Another picture to show instead of {@code thumbnail}, or null. This program does not ask for one. */
    default Pack showThumbnail(int recordID, Pack thumbnail) {
      return null;
    }
  }

  private static final Listeners<RecordCollection, Listener> LISTENERS = new Listeners<>();

  private RecordCollection(int peer) {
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

  public native void addRecord(int catalogID, int recordID);

  public native void removeRecord(int catalogID, int recordID);

  public native int getRecordCatalogID(int index);

  public native CatalogCollection getCatalogCollection(int recordIndex);

  public native CatalogCollection getCatalogCollectionByCatalogID(int catalogID);

  public native Records getRecordsByCatalogID(int catalogID);

  public native Records getRecords(int recordIndex);

  public native RecordCollection getSelectedRecords();

  public native int[] getCatalogIDs();

  public native String[] getCatalogNames();

  public native CategoryCollection getCurrentCategoryCollection();

  public native CategoryCollection getCategoryCollection1(int index);

  public native CategoryCollection getCategoryCollection2(String name);

  public native int countCategoryCollections();

  public native String[] getCategoryCollectionNames();

  public native int getID();

  /** What is added to the menu is there whenever it opens. */
  public native Menu getContextMenu();

  public native void addCatalogCollection(CatalogCollection collection);

  public native void addCatalogCollection1(String name);

  public native void useCustomShowThumbnailHandler(boolean on);

  public native boolean isEqual(RecordCollection other);

  @Override
  public native int hashCode();

  public native Object getParent();

  public native Server getServer();

  public native void setSorting(GUID id);

  public native GUID getSorting();

  public native void setSortDirection(int sortDirection);

  public native int getSortDirection();

  public native int find(String query, int mode);

  public native void findAll();

  public native int findCategories(String query, int mode);

  public native void findAllCategories();

  public native void removeCatalogCollection(CatalogCollection collection);

  public native void removeCatalogCollectionByCatalogID(int catalogID);

  public native MultiCatalogCollection getMultiCatalogCollection();

  public native void showCategories(boolean on);

  public native void exportRecordsToPath(String path, boolean utf8);

  public native void importRecordsFromPath(int catalogID, String path, String permissionTemplate);

  public native void selectRecord(int index);

  public native void deselectRecord(int index);

  public native void selectAll();

  public native void deselectAll();

  public native boolean isRecordSelected(int index);

  public native RecordCollection cloneRecordCollection();

  public native void saveN(String path);

  public native int[] getSelectedRecordsCatalogIDsN();

  public native void closeN();

  public native String getCurrentRecordViewSet1();

  public native RecordCollection getParentRecordCollection1();

  public native RecordCollection getSubRecordCollection1();

  public native int countSelectedRecords1();

  public native String setRecordLiveFilter1(String recordLiveFilter);

  @Override
  public boolean equals(Object other) {
    return this == other || other instanceof RecordCollection that && isEqual(that);
  }

  public void addListener(Listener listener) {
    LISTENERS.add(this, listener);
  }

  public void removeListener(Listener listener) {
    LISTENERS.remove(this, listener);
  }

  private void fireRecordAdded(int recordID, int catalogID) {
    LISTENERS.tell(this, listener -> listener.recordAdded(recordID, catalogID));
  }

  private void fireRecordModified(int recordID, int catalogID) {
    LISTENERS.tell(this, listener -> listener.recordModified(recordID, catalogID));
  }

  private void fireRecordDeleted(int recordID, int catalogID) {
    LISTENERS.tell(this, listener -> listener.recordDeleted(recordID, catalogID));
  }

  private void fireSelectionChanged() {
    LISTENERS.tell(this, listener -> listener.selectionChanged());
  }

  private void fireThumbnailClicked(int recordID) {
    LISTENERS.tell(this, listener -> listener.thumbnailClicked(recordID));
  }

  private Pack fireShowThumbnail(int recordID, Pack thumbnail) {
    return LISTENERS.ask(this, listener -> listener.showThumbnail(recordID, thumbnail));
  }
}
