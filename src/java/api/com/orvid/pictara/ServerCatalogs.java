package com.orvid.pictara;

/** The catalogs that a server offers. */
public final class ServerCatalogs extends NativeObject {
  private ServerCatalogs(int peer) {
    super(peer);
  }

  @Override
  public native void finalizeNative();

  public native PictaraSession getPictaraSession();

  public native int countServerCatalogs();

  public native ServerCatalog addServerCatalog(String specification, GUID engine);

  public native ServerCatalog getServerCatalog(int index);

  public native ServerCatalog getServerCatalog1(String name);

  public native ServerCatalog getServerCatalog2(Pack description);

  public native ServerCatalog getServerCatalogByID(int id);

  public native ServerCatalog newServerCatalog(String specification, String name, GUID engine);

  public native void removeServerCatalog(int index);

  public native void removeServerCatalog1(String name);

  public native void removeServerCatalogByID(int id);

  public native ServerCatalog restoreServerCatalog(String specification, String backup, GUID engine);

  public native boolean isEqual(ServerCatalogs other);

  @Override
  public native int hashCode();

  public native Object getParent();

  @Override
  public boolean equals(Object other) {
    return this == other || other instanceof ServerCatalogs that && isEqual(that);
  }
}
