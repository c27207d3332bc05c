package com.orvid.pictara;

/** What a catalog says about one of its fields. */
public final class FieldDefinition extends NativeObject {
  private final int type;
  private final GUID uid;
  private final int shortID;

  private FieldDefinition(int peer, int type, GUID uid, int shortID) {
    super(peer);
    this.type = type;
    this.uid = uid;
    this.shortID = shortID;
  }

  /** 0 text, 1 boolean, 2 integer, 3 real, 4 date, 5 data, 6 picture, 7 string list, 8 audio, 9 long integer. */
  public int getType() {
    return type;
  }

  public GUID getUID() {
    return uid;
  }

  /** The number of the field within its catalog. */
  public int getShortID() {
    return shortID;
  }

  @Override
  public native void finalizeNative();

  public native PictaraSession getPictaraSession();

  public native boolean getAllowUserToEdit();

  public native void setAllowUserToEdit(boolean allowUserToEdit);

  public native int getIndexKind();

  public native void setIndexKind(int indexKind);

  public native String getInitialValue();

  public native void setInitialValue(String initialValue);

  public native boolean getLinkToAllMatchingFields();

  public native void setLinkToAllMatchingFields(boolean linkToAllMatchingFields);

  public native FieldList getLinkedFieldList();

  public native boolean getLinkWhenAdding();

  public native void setLinkWhenAdding(boolean linkWhenAdding);

  public native boolean getLinkWhenSavingToAsset();

  public native void setLinkWhenSavingToAsset(boolean linkWhenSavingToAsset);

  public native boolean getLinkWhenUpdating();

  public native void setLinkWhenUpdating(boolean linkWhenUpdating);

  public native String getName(int languageID);

  public native void setName(int languageID, String name);

  public native boolean getReadAllWhenAdding();

  public native void setReadAllWhenAdding(boolean readAllWhenAdding);

  public native boolean getUseInitialValue();

  public native void setUseInitialValue(boolean useInitialValue);

  public native StringEnumList getStringEnumList();

  public native boolean isEqual(FieldDefinition other);

  @Override
  public native int hashCode();

  public native Object getParent();

  public native int getValueInterpretation();

  public native void setValueInterpretation(int valueInterpretation);

  public native boolean getHideFieldInSortPopup1();

  public native boolean isMandatoryField1();

  @Override
  public boolean equals(Object other) {
    return this == other || other instanceof FieldDefinition that && isEqual(that);
  }
}
