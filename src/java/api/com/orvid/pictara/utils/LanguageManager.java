package com.orvid.pictara.utils;

/** The languages of the user interface. */
public final class LanguageManager {
  private LanguageManager() {}

  public static native int countAvailableLanguages();

  public static native int getLanguageID(int index);

  public static native String getLocaleForLanguageID(int languageID);

  public static native LanguageDescriptor getLocaleDescriptorLanguageID(int languageID);

  /** A language of the user interface. */
  public static final class LanguageDescriptor {
    private final int id;
    private final String code;
    private final String name;
    private final String info;

    private LanguageDescriptor(int id, String code, String name, String info) {
      this.id = id;
      this.code = code;
      this.name = name;
      this.info = info;
    }

    public int getID() {
      return id;
    }

    /** As ISO 639 has it, such as "en". */
    public String getCode() {
      return code;
    }

    public String getName() {
      return name;
    }

    public String getInfo() {
      return info;
    }
  }

}
