package com.orvid.pictara.ui;

import com.orvid.pictara.Categories;
import com.orvid.pictara.Category;
import com.orvid.pictara.NativeObject;
import com.orvid.pictara.utils.Listeners;

/** The category tree of a collection window. */
public final class CategoryCollection extends NativeObject {
  /** What happens to it. Called on the thread of the extensions, one event after the other. */
  public interface Listener {
    default void categoryAdded(int categoryID, int catalogID) {}

    default void categoryModified(int categoryID, int catalogID) {}

    default void categoryDeleted(int categoryID, int catalogID) {}

    default void selectionChanged() {}
  }

  private static final Listeners<CategoryCollection, Listener> LISTENERS = new Listeners<>();

  private CategoryCollection(int peer) {
    super(peer);
  }

  @Override
  public native void finalizeNative();

  public native int[] getCatalogIDs();

  public native Categories getCategoriesByCatalogID(int catalogID);

  public native Category getSelectedCategory(int index);

  public native int countSelectedCategories();

  public native int getID();

  /** What is added to the menu is there whenever it opens. */
  public native Menu getContextMenu();

  /** The same for the menu that opens while categories are selected. */
  public native Menu getSelectionContextMenu();

  public native void addCategory(int catalogID, int categoryID);

  public native void removeCategory(int catalogID, int categoryID);

  public native boolean isEqual(CategoryCollection other);

  @Override
  public native int hashCode();

  public native Object getParent();

  /** Writes UTF-8, or the older 8-bit text. */
  public native void exportCategoriesToPath(String path, boolean eightBit, boolean selectedOnly);

  public native void importCategoriesFromPath(int catalogID, String path);

  public native void selectCategory(int row);

  public native void deselectCategory(int row);

  public native void selectAll();

  public native void deselectAll();

  public native boolean isCategorySelected(int row);

  public native void expandAll();

  public native void collapseAll();

  public native void expand(int row);

  public native void collapse(int row);

  public native boolean isExpanded(int row);

  public native boolean isCollapsed(int row);

  public native int getCategoryIndex(int catalogID, int categoryID);

  public native String getMasterCategoryName();

  public native int findCategories(String query, int mode);

  public native void findAllCategories();

  @Override
  public boolean equals(Object other) {
    return this == other || other instanceof CategoryCollection that && isEqual(that);
  }

  public void addListener(Listener listener) {
    LISTENERS.add(this, listener);
  }

  public void removeListener(Listener listener) {
    LISTENERS.remove(this, listener);
  }

  private void fireCategoryAdded(int categoryID, int catalogID) {
    LISTENERS.tell(this, listener -> listener.categoryAdded(categoryID, catalogID));
  }

  private void fireCategoryModified(int categoryID, int catalogID) {
    LISTENERS.tell(this, listener -> listener.categoryModified(categoryID, catalogID));
  }

  private void fireCategoryDeleted(int categoryID, int catalogID) {
    LISTENERS.tell(this, listener -> listener.categoryDeleted(categoryID, catalogID));
  }

  private void fireSelectionChanged() {
    LISTENERS.tell(this, listener -> listener.selectionChanged());
  }
}
