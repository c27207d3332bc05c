package com.orvid.pictara;

import com.orvid.pictara.utils.JPack;

/** What a server knows about one of its users. */
public final class UserContextData {
  private final JPack data;

  private UserContextData(JPack data) {
    this.data = data;
  }

  public JPack getData() {
    return data;
  }
}
