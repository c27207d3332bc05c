package com.orvid.pictara;

/** An entry of a string list, in one language. */
public final class StringEnum extends NativeObject {
  private final int id;
  private final int languageID;

  private StringEnum(int peer, int id, int languageID) {
    super(peer);
    this.id = id;
    this.languageID = languageID;
  }

  public int getID() {
    return id;
  }

  public int getLanguageID() {
    return languageID;
  }

  @Override
  public native void finalizeNative();

  public native PictaraSession getPictaraSession();

  public native String getString();

  public native void setString(String string);
}
