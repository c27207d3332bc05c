package com.orvid.pictara;

/** The texts that a field can take. */
public final class StringEnumList extends NativeObject {
  private StringEnumList(int peer) {
    super(peer);
  }

  @Override
  public native void finalizeNative();

  public native PictaraSession getPictaraSession();

  public native int addString(String text, int index);

  public native int addString1(String name);

  public native int countStrings();

  public native int getID();

  public native StringEnum getString(int index, int languageID);

  public native StringEnum getStringByID(int id, int languageID);

  public native String getName();

  /**
   * Records that hold the entry get the replacement, another entry's ID. 0 is the ID of a list's first entry, and leaves
   * them without a value only where no entry has it.
   */
  public native void removeString(int index, int replacementID);

  public native void removeStringByID(int id, int replacementID);
}
