package com.orvid.pictara;

/** The categories of a catalog, or the ones below a category. */
public final class Categories extends NativeObject {
  private Categories(int peer) {
    super(peer);
  }

  @Override
  public native void finalizeNative();

  public native PictaraSession getPictaraSession();

  public native int countCategories();

  public native Category addCategory(Category category);

  public native void addRecordCategory(int categoryID);

  public native void exportCategories(String path, boolean utf8);

  public native Category getCategory(int index);

  public native Category getCategory1(String name);

  public native Category getCategoryByID(int id);

  public native Category newCategory();

  public native Category newCategory1(String name);

  public native Category newWindowsDirectoryCategory(String name, String path);

  public native Category newMacOSDirectoryCategory(String name, int volumeID, int folderID);

  public native Category newURLDirectoryCategory(String name, String url);

  public native Category findWindowsDirectoryCategory(String path);

  public native Category findMacOSDirectoryCategory(int volumeID, int folderID);

  public native Category findURLDirectoryCategory(String url);

  public native int[] findURLSubCategoryIDs(String url);

  public native void removeCategory(int index);

  public native void removeCategory1(String name);

  public native void removeCategoryByID(int id);

  public native boolean isEqual(Categories other);

  @Override
  public native int hashCode();

  public native Object getParent();

  public native Category newRelatedCategoryN(String name, Category category);

  public native Category newMasterCategory1(String name);

  @Override
  public boolean equals(Object other) {
    return this == other || other instanceof Categories that && isEqual(that);
  }
}
