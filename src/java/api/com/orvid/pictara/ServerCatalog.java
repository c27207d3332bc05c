package com.orvid.pictara;

/** A catalog that a server offers. */
public final class ServerCatalog extends NativeObject {
  private ServerCatalog(int peer) {
    super(peer);
  }

  @Override
  public native void finalizeNative();

  public native PictaraSession getPictaraSession();

  public native int getID();

  public native boolean getIsShared();

  public native void setIsShared(boolean isShared);

  public native boolean getIsPublishedToInternet();

  public native void setIsPublishedToInternet(boolean isPublishedToInternet);

  public native String getName();

  public native CatalogCollection open(String options);

  public native boolean isEqual(ServerCatalog other);

  @Override
  public native int hashCode();

  public native Object getParent();

  @Override
  public boolean equals(Object other) {
    return this == other || other instanceof ServerCatalog that && isEqual(that);
  }
}
