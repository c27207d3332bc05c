package com.orvid.pictara;

/** A catalog server, or the local catalogs. */
public final class Server extends NativeObject {
  private Server(int peer) {
    super(peer);
  }

  @Override
  public native void finalizeNative();

  public native PictaraSession getPictaraSession();

  public native ServerCatalogs getServerCatalogs();

  public native boolean getIsAdministrator();

  public native String getName();

  public native boolean isEqual(Server other);

  @Override
  public native int hashCode();

  public native Object getParent();

  public native MultiCatalogCollection newMultiCatalogCollection();

  public native byte[] sendMessage1(String name, byte[] data);

  public static native Server connectToServer1(String address, boolean asAdministrator, String user, String password,
      String options);

  public native void changePassword1(String password, String newPassword);

  public static native void changePassword2(String address, String user, String password, String options,
      String newPassword);

  public native MultiCatalogCollection openMultiCatalogCollection1(String collectionSet);

  public native void isAlive1();

  @Override
  public boolean equals(Object other) {
    return this == other || other instanceof Server that && isEqual(that);
  }
}
