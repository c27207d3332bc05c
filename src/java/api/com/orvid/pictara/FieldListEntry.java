package com.orvid.pictara;

/** A field of a module that is linked to a field of a catalog. */
public final class FieldListEntry extends NativeObject {
  private final GUID moduleID;
  private final GUID fieldID;
  private final int type;
  private final String moduleName;
  private final String fieldName;
  private final String masterCategoryName;

  private FieldListEntry(
      int peer, GUID moduleID, GUID fieldID, int type, String moduleName, String fieldName, String masterCategoryName) {
    super(peer);
    this.moduleID = moduleID;
    this.fieldID = fieldID;
    this.type = type;
    this.moduleName = moduleName;
    this.fieldName = fieldName;
    this.masterCategoryName = masterCategoryName;
  }

  public GUID getModuleID() {
    return moduleID;
  }

  public GUID getFieldID() {
    return fieldID;
  }

  public int getType() {
    return type;
  }

  public String getModuleName() {
    return moduleName;
  }

  public String getFieldName() {
    return fieldName;
  }

  /** Where the categories of the module go, or null. */
  public String getMasterCategoryName() {
    return masterCategoryName;
  }

  @Override
  public native void finalizeNative();

  public native PictaraSession getPictaraSession();

  public native String getModuleName1(int languageID);

  public native String getName1(int languageID);

  public native boolean allowUserToEdit();

  public native int getIndexKind();

  public native boolean linkWhenAdding();

  public native boolean readAllWhenAdding();

  public native boolean linkWhenUpdating();

  public native boolean readAllWhenUpdating();

  public native boolean linkWhenSaving();

  public native int getValueInterpretation();

  public native StringEnumList getStringEnumList();
}
