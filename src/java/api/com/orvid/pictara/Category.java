package com.orvid.pictara;

/** A category of a catalog. */
public final class Category extends NativeObject {
  private final int id;

  private Category(int peer, int id) {
    super(peer);
    this.id = id;
  }

  public int getID() {
    return id;
  }

  @Override
  public native void finalizeNative();

  public native PictaraSession getPictaraSession();

  public native int getCollectionIndex();

  public native void exportCategory(String path, boolean utf8);

  public native Fields getFields();

  public native int getType();

  public native boolean getIsReadOnly();

  public native boolean isDisabled();

  public native int getLevel();

  public native Category getOriginalCategory();

  public native void setOriginalCategory(Category category);

  public native Category getParentCategory();

  public native void setParentCategory(Category category);

  public native Categories getSubCategories();

  public native String getName();

  public native boolean isEqual(Category other);

  @Override
  public native int hashCode();

  public native Object getParent();

  public native CatalogCollection getCatalogCollection();

  @Override
  public boolean equals(Object other) {
    return this == other || other instanceof Category that && isEqual(that);
  }
}
