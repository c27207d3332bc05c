package com.orvid.pictara;

/** What a user works with: opens catalogs and saved collections. */
public final class PictaraSession extends NativeObject {
  private PictaraSession(int peer) {
    super(peer);
  }

  public PictaraSession() {
    super(0);
    initNative();
  }

  public native boolean initNative();

  @Override
  public native void finalizeNative();

  public native int getLanguageID();

  public native void setLanguageID(int languageID);

  public native UserContext getUserContext();

  public native MultiCatalogCollection newMultiCatalogCollection();

  /** Makes a catalog in a new file. */
  public native CatalogCollection newCatalogCollection(String path);

  /** Opens what a `MultiCatalogCollection` has saved, with its catalogs. */
  public native MultiCatalogCollection openCollectionN(String path);
}
