package com.orvid.pictara;

/** An operation of the program failed. */
public final class PictaraException extends RuntimeException {
  private static final long serialVersionUID = 1;

  private final int code;
  private final int systemCode;
  private final String sourceFile;
  private final int line;
  private final String module;
  private final String text;
  private final String parameter;

  private PictaraException(
      String message, int code, int systemCode, String sourceFile, int line, String module, String text,
      String parameter) {
    super(message);
    this.code = code;
    this.systemCode = systemCode;
    this.sourceFile = sourceFile;
    this.line = line;
    this.module = module;
    this.text = text;
    this.parameter = parameter;
  }

  /** The number of the error within its module; 0 when nothing is known. */
  public int getCode() {
    return code;
  }

  /** The error of the operating system behind it, or 0. */
  public int getSystemCode() {
    return systemCode;
  }

  public String getSourceFile() {
    return sourceFile;
  }

  public int getLine() {
    return line;
  }

  public String getModule() {
    return module;
  }

  /** The message without its parameter. */
  public String getText() {
    return text;
  }

  public String getParameter() {
    return parameter;
  }
}
