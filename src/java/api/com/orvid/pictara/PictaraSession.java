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

  public native CatalogCollection newCatalogCollection(String path);

  public native MultiCatalogCollection openCollectionN(String path);
}
